import { useEffect, type ComponentProps } from "react";
import "./Window.css";

interface WindowProps extends ComponentProps<"div"> {
  title?: string;
  /** How a page that covers the window comes and goes. */
  FadeIn?: boolean;
  FadeOut?: boolean;
  BackdropBlur?: boolean;
  FlexColumn?: boolean;
}

const platformClasses: Record<string, string> = { win32: "__OsWindows", darwin: "__OsDarwin" };

/**
 * The outermost element of a page. The system draws the window's own frame with its title and buttons, and the menu
 * stands above the page.
 */
export function Window({ title = "Orvel", className, ...props }: WindowProps) {
  const { FadeIn, FadeOut, BackdropBlur, FlexColumn, ...element } = props;
  useEffect(() => {
    document.title = title;
  }, [title]);

  const classes = [
    "Window",
    platformClasses[process.platform] ?? "__OsLinux",
    FlexColumn && "__FlexColumn",
    BackdropBlur && "__BackdropBlur",
    FadeIn && "__FadeIn",
    FadeOut && "__FadeOut",
    className,
  ];
  return <div {...element} className={classes.filter(Boolean).join(" ")} />;
}
