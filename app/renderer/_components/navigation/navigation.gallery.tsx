/*
 * Shows the navigation components with fixed data. The two that depend on a route each get a
 * `MemoryRouter`, so their links change a location in memory and leave the gallery's own address
 * alone.
 */
import { MemoryRouter, Route } from "react-router-dom";
import type { GalleryExample } from "../../gallery/GalleryExample.ts";
import { Button } from "../buttons/Button.tsx";
import { PrimaryButton } from "../buttons/PrimaryButton.tsx";
import { Step, Stepper } from "./Stepper.tsx";
import { TabNav } from "./TabNav.tsx";
import { TertiaryNav, TertiaryNavItem } from "./TertiaryNav.tsx";

/**
 * The order matters: `TabNav` matches the first path exactly. "/site" is also the start of the
 * other three, so it would otherwise be current on "/site/backups" too.
 */
const tabs = [
  { path: "/site", label: "Overview" },
  { path: "/site/database", label: "Database" },
  { path: "/site/backups", label: "Backups" },
  { path: "/site/tools", label: "Tools" },
];

export const examples: GalleryExample[] = [
  {
    name: "TabNav",
    width: 720,
    render: () => (
      <MemoryRouter initialEntries={["/site/"]}>
        <TabNav
          tabs={tabs}
          aria-label="Site page"
          aux={
            <>
              <Button>WP Admin</Button>
              <PrimaryButton>Open site</PrimaryButton>
            </>
          }
        />
      </MemoryRouter>
    ),
  },
  {
    name: "TertiaryNav",
    width: 560,
    // The initial route names no pane, so the first item is shown. The last item's name has
    // characters with a meaning in addresses: its link ends in "/50%25%20off%3F%20%231".
    render: () => (
      <MemoryRouter initialEntries={["/tools"]}>
        <Route
          path="/tools"
          render={(route) => (
            <TertiaryNav {...route} aria-label="Tools">
              <TertiaryNavItem path="/mailpit" render={() => <p>Mail that the site has sent</p>}>
                Mailpit
              </TertiaryNavItem>
              <TertiaryNavItem path="/liveLinks" render={() => <p>The public address of the site</p>}>
                Live Links
              </TertiaryNavItem>
              <TertiaryNavItem path="/50% off? #1" render={() => <p>A tool of an add-on</p>}>
                50% off? #1
              </TertiaryNavItem>
            </TertiaryNav>
          )}
        />
      </MemoryRouter>
    ),
  },
  {
    name: "Stepper",
    width: 680,
    // One step for each state. The third sets no flag and so counts as "coming".
    render: () => (
      <Stepper>
        <Step number={1} done>
          Set up site
        </Step>
        <Step number={2} active>
          Set up environment
        </Step>
        <Step number={3}>Set up WordPress</Step>
        <Step number={4} disabled>
          Add-ons
        </Step>
      </Stepper>
    ),
  },
];
