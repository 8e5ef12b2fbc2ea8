import type { GalleryExample } from "../../gallery/GalleryExample.ts";
import { Held } from "../../gallery/Held.tsx";
import { CheckIcon, FileAddedIcon, FileFolderOpenedIcon, PlayIcon, StopIcon } from "../icons/icons.tsx";
import { Title } from "../text/Title.tsx";
import { Button } from "./Button.tsx";
import { ButtonExternal } from "./ButtonExternal.tsx";
import { Close } from "./Close.tsx";
import { CopyButton } from "./CopyButton.tsx";
import { PrimaryButton } from "./PrimaryButton.tsx";
import { TextButton } from "./TextButton.tsx";
import { TextButtonExternal } from "./TextButtonExternal.tsx";
import { ThreeDotButton } from "./ThreeDotButton.tsx";

const helpPage = "https://example.com/help";

export const examples: GalleryExample[] = [
  { name: "PrimaryButton", render: () => <PrimaryButton>Open site</PrimaryButton> },
  { name: "PrimaryButton: disabled", render: () => <PrimaryButton disabled>Open site</PrimaryButton> },
  { name: "PrimaryButton: busy", render: () => <PrimaryButton busy>Starting</PrimaryButton> },
  { name: "PrimaryButton: destructive", render: () => <PrimaryButton intent="destructive">Delete site</PrimaryButton> },
  { name: "PrimaryButton: large", render: () => <PrimaryButton size="large">Continue</PrimaryButton> },
  {
    name: "PrimaryButton: link with icon",
    render: () => (
      <PrimaryButton size="large" to="/main/create-site" leftIcon={<FileAddedIcon />}>
        Create a new site
      </PrimaryButton>
    ),
  },
  { name: "Button", render: () => <Button>WP Admin</Button> },
  { name: "Button: disabled", render: () => <Button disabled>WP Admin</Button> },
  { name: "Button: busy", render: () => <Button busy>Starting</Button> },
  { name: "Button: large", render: () => <Button size="large">New folder</Button> },
  { name: "Button: long text", width: 160, render: () => <Button>Create a group of several sites</Button> },
  { name: "ButtonExternal", render: () => <ButtonExternal href={helpPage}>Ask the Community</ButtonExternal> },
  {
    name: "ButtonExternal: primary",
    render: () => (
      <ButtonExternal primary href={helpPage}>
        Read help docs
      </ButtonExternal>
    ),
  },
  { name: "TextButton", render: () => <TextButton>Change</TextButton> },
  { name: "TextButton: disabled", render: () => <TextButton disabled>Change</TextButton> },
  {
    name: "TextButton: plain with icon",
    render: () => (
      <TextButton intent="plain" leftIcon={<FileFolderOpenedIcon />}>
        Site folder
      </TextButton>
    ),
  },
  { name: "TextButton: start", render: () => <TextButton rightIcon={<PlayIcon />}>Start site</TextButton> },
  {
    name: "TextButton: destructive",
    render: () => (
      <TextButton intent="destructive" rightIcon={<StopIcon />}>
        Stop site
      </TextButton>
    ),
  },
  {
    name: "TextButton: busy",
    render: () => (
      <TextButton intent="destructive" busy rightIcon={<StopIcon />}>
        Stopping
      </TextButton>
    ),
  },
  {
    name: "TextButton: at work",
    render: () => (
      <Held start={0}>
        {(presses, change) => (
          <TextButton busy={presses > 0} rightIcon={<StopIcon />} onClick={() => change(presses + 1)}>
            {presses > 0 ? `Stopping ${presses}` : "Stop all of the sites"}
          </TextButton>
        )}
      </Held>
    ),
  },
  {
    name: "TextButton: done",
    render: () => (
      <TextButton disabled leftIcon={<CheckIcon />}>
        Trusted
      </TextButton>
    ),
  },
  {
    name: "TextButton: inline",
    width: 320,
    render: () => (
      <p>
        You don’t have a cloud storage provider connected to your account yet.{" "}
        <TextButton inline>Manage providers</TextButton>
      </p>
    ),
  },
  { name: "TextButtonExternal", render: () => <TextButtonExternal href={helpPage}>Details</TextButtonExternal> },
  {
    name: "TextButtonExternal: inline",
    width: 320,
    render: () => (
      <p>
        You can now create groups to organize your sites!{" "}
        <TextButtonExternal inline href={helpPage}>
          Learn more
        </TextButtonExternal>
      </p>
    ),
  },
  {
    name: "TextButtonExternal: title",
    render: () => (
      <Title size="extra-large">
        <TextButtonExternal size="extra-large" intent="plain">
          Northwind Bakery
        </TextButtonExternal>
      </Title>
    ),
  },
  { name: "Close", render: () => <Close aria-label="Dismiss message" /> },
  { name: "ThreeDotButton", render: () => <ThreeDotButton aria-label="Group actions" /> },
  { name: "ThreeDotButton: active", render: () => <ThreeDotButton active aria-label="Group actions" /> },
  { name: "CopyButton", render: () => <CopyButton text="northwind-bakery.local" /> },
  { name: "CopyButton: icon only", render: () => <CopyButton iconOnly text="northwind-bakery.local" /> },
];
