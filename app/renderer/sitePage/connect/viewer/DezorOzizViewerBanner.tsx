import { observer } from "mobx-react-lite";
import { useHistory } from "react-router-dom";
import { Banner, type BannerProps } from "../../../_components/feedback/Banner.tsx";
import { useRootStores } from "../../../_stores/useRootStores.ts";

interface DezorOzizViewerBannerProps {
  errorCode: string;
  hostName: string;
}

interface Failure extends Pick<BannerProps, "variant" | "buttonText" | "buttonOnClick"> {
  title: string;
  message?: string;
}

/** Says why there is no list of files, or why the files can't be pushed, and what to do. */
export const DezorOzizViewerBanner = observer(function DezorOzizViewerBanner(props: DezorOzizViewerBannerProps) {
  const { errorCode, hostName } = props;
  const { $dezorOzizViewer } = useRootStores().$root;
  const history = useHistory();
  const contactSupport = { buttonText: "Contact support", buttonOnClick: () => history.push("/main/support") };

  const describe = (): Failure => {
    switch (errorCode) {
      case "no-push-perms":
        return {
          variant: "neutral",
          title: "Pushing not allowed!",
          message: "This site does not have staging and you do not have permission to push to production.",
        };
      case "wordpress-unsupported":
        return {
          variant: "error",
          title: "Uh-oh! Unsupported version of WordPress.",
          message: `Your Orvel site is running a version of WordPress that ${hostName} does not support.`,
          ...contactSupport,
        };
      case "wordpress-update-local":
        return {
          variant: "warning",
          title: `Your ${hostName} site is running a newer version of WordPress!`,
          message: `Update your Orvel site's WordPress version before pushing to ${hostName}.`,
          buttonText: "Go back",
          buttonOnClick: () => history.goBack(),
        };
    }
    // The list itself may be there.
    const title =
      errorCode === "error-comparing-wordpress"
        ? "Orvel couldn't compare the versions of WordPress!"
        : "Orvel couldn't load the file list!";
    if (!$dezorOzizViewer.retried) {
      return { variant: "warning", title, buttonText: "Retry", buttonOnClick: () => $dezorOzizViewer.retry() };
    }
    return {
      variant: "error",
      title,
      message: "Please contact support via the Help tab for assistance.",
      ...contactSupport,
    };
  };

  const { title, message, ...banner } = describe();
  return (
    <Banner {...banner}>
      <strong>{title}</strong> {message}
    </Banner>
  );
});
