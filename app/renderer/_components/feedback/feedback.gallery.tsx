/*
 * Lists examples of the feedback components for a gallery, each with a name and a function that
 * renders the real component with sample props. Components that are opened and closed by their
 * parent get that state from `Held`. The toast examples render only buttons: a click puts a toast
 * in the shared `toasts` list, and it becomes visible only where a `ToastContainer` is mounted in
 * the same window.
 */
import type { GalleryExample } from "../../gallery/GalleryExample.ts";
import { Held } from "../../gallery/Held.tsx";
import { Button } from "../buttons/Button.tsx";
import { PrimaryButton } from "../buttons/PrimaryButton.tsx";
import { TextButton } from "../buttons/TextButton.tsx";
import { TextButtonExternal } from "../buttons/TextButtonExternal.tsx";
import { CircleInfoIcon } from "../icons/icons.tsx";
import { BackupAnimation } from "./BackupAnimation.tsx";
import { ConnectAnimation } from "./ConnectAnimation.tsx";
import { Banner } from "./Banner.tsx";
import { BannerCarousel } from "./BannerCarousel.tsx";
import { BigLoader } from "./BigLoader.tsx";
import { DownloaderItem } from "./DownloaderItem.tsx";
import { DownloaderOverlay } from "./DownloaderOverlay.tsx";
import { Drawer } from "./Drawer.tsx";
import { EnvironmentBadge } from "./EnvironmentBadge.tsx";
import { LoadingDots } from "./LoadingDots.tsx";
import { LoadingIndicator } from "./LoadingIndicator.tsx";
import { OfflineBanner } from "./OfflineBanner.tsx";
import { Popup } from "./Popup.tsx";
import { ProgressBar } from "./ProgressBar.tsx";
import { dismissToast, toast } from "./toast.ts";
import { Tooltip } from "./Tooltip.tsx";

/**
 * Stands in for handlers whose effect doesn't matter here, but whose presence does:
 * `DownloaderItem`, for one, shows its cancel button only if it has something to call.
 */
const nothing = () => {};

/**
 * The trigger needs no click handler, because `Popup` listens on the element around it and calls
 * `onToggle`. Clicks on "Edit details" bubble to that same element, but `Popup` ignores those from
 * inside its panel, so the panel stays open.
 */
const PopupExample = () => (
  <Held start={false}>
    {(isOpen, setIsOpen) => (
      <Popup
        isOpen={isOpen}
        onToggle={setIsOpen}
        aria-label="Live Link"
        content={
          <>
            <p>Live Links are viewable while your computer is turned on and connected to the internet.</p>
            <TextButton>Edit details</TextButton>
          </>
        }
      >
        <TextButton>Live Link</TextButton>
      </Popup>
    )}
  </Held>
);

/**
 * Starts open, so the drawer is in view at once. The box is a positioned ancestor for the drawer
 * and clips what leaves its 120 pixels. A closed `Drawer` stays mounted and turns inert, so its
 * buttons can't be reached until the first button opens it again.
 */
const DrawerExample = () => (
  <Held start={true}>
    {(isOpen, setIsOpen) => (
      <div style={{ position: "relative", height: 120, overflow: "hidden" }}>
        <Button onClick={() => setIsOpen(!isOpen)}>Change the password</Button>
        <Drawer isOpen={isOpen} aria-label="Unsaved changes">
          <PrimaryButton onClick={() => setIsOpen(false)}>Save changes</PrimaryButton>
          <TextButton onClick={() => setIsOpen(false)}>Cancel</TextButton>
        </Drawer>
      </div>
    )}
  </Held>
);

function showGroupToast(): void {
  // The id is chosen up front because the Undo button needs it before `toast` returns. Being
  // fixed, it also makes a second click replace the open toast and restart its timer instead of
  // adding another.
  const toastId = "group-clients";
  // Undo only closes the toast here. While the pointer is on the toast its timer is stopped, and
  // leaving starts the full time again.
  toast({
    type: "success",
    content: "Group deleted!",
    toastId,
    pauseOnHover: true,
    action: <TextButton onClick={() => dismissToast(toastId)}>Undo</TextButton>,
  });
}

export const examples: GalleryExample[] = [
  {
    name: "Banner",
    width: 760,
    // The last banner leaves out the variant and both handlers, to show what `Banner` does without
    // them.
    render: () => (
      <>
        <Banner variant="error" onDismiss={nothing}>
          <strong>Error!</strong> WordPress installation failed.
        </Banner>
        <Banner variant="warning" buttonText="Fix it" buttonOnClick={nothing} onDismiss={nothing}>
          <strong>Warning!</strong> Missing hosts entry. This site may be inaccessible.
        </Banner>
        <Banner variant="neutral" buttonText="Trust" buttonOnClick={nothing} onDismiss={nothing}>
          <strong>Heads-up!</strong> Your site is using HTTPS but the Orvel SSL certificate isn’t trusted.
        </Banner>
        <Banner buttonText="Without an action">
          <strong>Your site was pushed to Veltrane.</strong>
        </Banner>
      </>
    ),
  },
  {
    name: "BannerCarousel",
    width: 760,
    // Each text is also the id of its banner, so the texts must differ.
    render: () => (
      <BannerCarousel
        banners={["Missing hosts entry.", "Missing PHP v8.1."].map((text) => ({
          id: text,
          component: (
            <Banner variant="warning" onDismiss={nothing}>
              <strong>Warning!</strong> {text}
            </Banner>
          ),
        }))}
      />
    ),
  },
  { name: "OfflineBanner", width: 760, render: () => <OfflineBanner offline /> },
  {
    name: "Tooltip",
    // Uses the default delay and offset: the tooltip opens after 300 ms, 8 pixels below the
    // button.
    render: () => (
      <Tooltip content="Sort by recently started sites" position="bottom">
        <Button>Sort</Button>
      </Tooltip>
    ),
  },
  {
    name: "Tooltip: disabled control",
    // A disabled button can't take focus, so `Tooltip` adds a focusable element of its own next to
    // it.
    render: () => (
      <Tooltip content="Connect to the internet to continue with site creation." position="top-end">
        <PrimaryButton disabled>Continue</PrimaryButton>
      </Tooltip>
    ),
  },
  {
    name: "Tooltip: icon, with a link",
    // The link must be reachable with the pointer. The bubble is a child of the element that
    // `Tooltip` listens on, so entering it within 120 ms of leaving the icon cancels the pending
    // close.
    render: () => (
      <Tooltip
        content={
          <>
            Disabling Xdebug can help your site performance.{" "}
            <TextButtonExternal inline href="https://orvel.example/xdebug">
              Learn more
            </TextButtonExternal>
          </>
        }
      >
        <CircleInfoIcon />
      </Tooltip>
    ),
  },
  {
    name: "Tooltip: always shown, in the other theme",
    // An open popover is in the top layer and takes no room in the page, so the box reserves some
    // height. The bubble starts 16 pixels to the right of the button.
    render: () => (
      <div style={{ height: 96, width: 160 }}>
        <Tooltip
          alwaysShown
          inverted
          position="right-start"
          offset={[0, 16]}
          content="Your starred sites are a group now."
        >
          <Button>Starred</Button>
        </Tooltip>
      </div>
    ),
  },
  { name: "Popup", render: () => <PopupExample /> },
  {
    name: "toast",
    // The error has no `toastId`, so each click gets a random id and adds another toast. Its timer
    // doesn't run while the window is without focus.
    render: () => (
      <div style={{ display: "flex", gap: 8 }}>
        <Button onClick={showGroupToast}>Delete group</Button>
        <Button
          onClick={() =>
            toast({ type: "error", content: "Uh-oh! Unable to complete backup. Please try again!", pauseOnHover: true })
          }
        >
          Back up site
        </Button>
      </div>
    ),
  },
  { name: "Drawer", width: 480, render: () => <DrawerExample /> },
  {
    name: "ProgressBar",
    width: 320,
    // The first bar is filled to 42% and announces that value; the second has no value to
    // announce.
    render: () => (
      <div style={{ display: "grid", gap: 16 }}>
        <ProgressBar progress={42} />
        <ProgressBar stripes />
      </div>
    ),
  },
  {
    name: "DownloaderItem",
    width: 480,
    // The first job shows "1 of 2", "31 of 74 MB" and a cancel button. The second has neither
    // `onCancel` nor `showCancel`, so it has no button, and its long path tries out the
    // truncation.
    render: () => (
      <div style={{ position: "relative", height: 400 }}>
        <p>The page of a site that is busy.</p>
        <DownloaderOverlay>
          <DownloaderItem
            label="Downloading PHP 8.2.29"
            position={1}
            count={2}
            progress={42}
            downloaded={31}
            itemSize={74}
            onCancel={nothing}
          />
          <DownloaderItem
            label="Compressing files"
            stripes
            progressText="app/public/wp-content/uploads/2024/05/the-photograph-of-the-new-bakery.jpg"
            truncateProgressText
            timeStamp={1_725_200_000_000}
            timeStampText="Still working on it"
          />
        </DownloaderOverlay>
      </div>
    ),
  },
  { name: "LoadingIndicator", render: () => <LoadingIndicator /> },
  { name: "LoadingDots", render: () => <LoadingDots /> },
  { name: "BigLoader", render: () => <BigLoader message="Reading the archive…" /> },
  {
    name: "EnvironmentBadge",
    // These are all the keys of the badge's `letters`, shown as PRD, STG and DEV.
    render: () => (
      <div style={{ display: "flex", gap: 8 }}>
        <EnvironmentBadge environment="production" />
        <EnvironmentBadge environment="staging" />
        <EnvironmentBadge environment="development" />
      </div>
    ),
  },
  {
    name: "BackupAnimation",
    // The label comes from the caller here, whereas `ConnectAnimation` has its own built in.
    render: () => <BackupAnimation aria-label="Back up your Orvel sites to the cloud animation" />,
  },
  { name: "ConnectAnimation", render: () => <ConnectAnimation /> },
];
