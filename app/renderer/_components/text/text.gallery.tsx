/*
 * Shows the text components and the areas around them, each in a small example with fixed content.
 * Some examples set a width or height because the component shows its purpose just when space is
 * short or a container surrounds it.
 */
import type { GalleryExample } from "../../gallery/GalleryExample.ts";
import { Button } from "../buttons/Button.tsx";
import { PrimaryButton } from "../buttons/PrimaryButton.tsx";
import { TextButton } from "../buttons/TextButton.tsx";
import { Caution } from "./Caution.tsx";
import { Divider } from "./Divider.tsx";
import { EmptyArea } from "./EmptyArea.tsx";
import { InvertedTheme } from "./InvertedTheme.tsx";
import { ScrollShadow } from "./ScrollShadow.tsx";
import { SiteInfoInnerPane } from "./SiteInfoInnerPane.tsx";
import { Text } from "./Text.tsx";
import { TextBase } from "./TextBase.tsx";
import { Title } from "./Title.tsx";

export const examples: GalleryExample[] = [
  { name: "Title: extra-large", render: () => <Title size="extra-large">Choose your environment</Title> },
  { name: "Title: large", render: () => <Title>Are you sure you want to delete Lantern Books?</Title> },
  { name: "Title: medium", render: () => <Title size="medium">Orvel sites</Title> },
  {
    name: "TextBase",
    // Each sample is a `p`, because the default `span` would put them all on one line.
    render: () => (
      <>
        <TextBase tag="p">Body, controls, names and values</TextBase>
        <TextBase tag="p" bold>
          Bold
        </TextBase>
        <TextBase tag="p" size="small" dimmed>
          Small and dimmed, for explanations
        </TextBase>
        <TextBase tag="p" size="extra-small" dimmed>
          Extra small and dimmed, for dates
        </TextBase>
      </>
    ),
  },
  {
    name: "Text: one line",
    width: 240,
    // A long sentence in a narrow example, so that it can be cut off. `Text` compares the widths
    // when the pointer enters, and shows its tooltip just if the text is wider than its box.
    render: () => <Text ellipsis>Before the spring menu came, with all of its photographs</Text>,
  },
  { name: "Caution", render: () => <Caution>This replaces the files and database of Lantern Books.</Caution> },
  { name: "Divider", width: 240, render: () => <Divider /> },
  {
    name: "Divider: vertical",
    // The upright divider stands between two words of a flex row, as it would between tools.
    render: () => (
      <div style={{ display: "flex", alignItems: "center", gap: 16 }}>
        Pull <Divider vertical /> Push
      </div>
    ),
  },
  {
    name: "SiteInfoInnerPane",
    width: 320,
    render: () => <SiteInfoInnerPane>The pane of a tab, with the margins of the page</SiteInfoInnerPane>,
  },
  {
    name: "ScrollShadow",
    width: 240,
    // The fixed height is what makes the area scroll. Without it, the box could grow to fit all
    // twelve links. The index can serve as key because the list never changes.
    render: () => (
      <div style={{ display: "flex", height: 120 }}>
        <ScrollShadow>
          {Array.from({ length: 12 }, (_, index) => (
            <p key={index}>
              <TextButton inline>Blueprint {index + 1}</TextButton>
            </p>
          ))}
        </ScrollShadow>
      </div>
    ),
  },
  {
    name: "EmptyArea",
    width: 400,
    render: () => (
      <EmptyArea>
        <TextBase dimmed>Drop a ZIP archive here to import a site</TextBase>
      </EmptyArea>
    ),
  },
  {
    name: "EmptyArea: no border, fading in",
    width: 400,
    // `border` has to be turned off explicitly, as it is on by default. React writes it as
    // `data-border="false"` and doesn't leave the attribute out.
    render: () => (
      <EmptyArea border={false} fadeIn>
        <Title size="extra-large">Select a site</Title>
        <PrimaryButton size="large">Create a new site</PrimaryButton>
      </EmptyArea>
    ),
  },
  {
    name: "InvertedTheme",
    width: 320,
    // Takes its theme from the element around it: on a light page this example is dark, and it
    // changes over when the page's theme does.
    render: () => (
      <InvertedTheme>
        <div style={{ display: "grid", justifyItems: "start", gap: 12, padding: 16 }}>
          <Title size="medium">Site Groups are here!</Title>
          <TextBase>You can now create groups to organize your sites!</TextBase>
          <Button>Create a site group</Button>
        </div>
      </InvertedTheme>
    ),
  },
];
