import { useEffect, type ComponentProps } from "react";
import "./Window.css";

interface WindowProps extends ComponentProps<"div"> {
  title?: string;
  /** Fades a page in that covers the window. `FadeOut` fades it out again. */
  FadeIn?: boolean;
  FadeOut?: boolean;
  BackdropBlur?: boolean;
  FlexColumn?: boolean;
}

const platformClasses: Record<string, string> = { win32: "__OsWindows", darwin: "__OsDarwin" };

/**
 * The root element of a page. The window's title bar comes from the operating system, and the menu is above the page.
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
