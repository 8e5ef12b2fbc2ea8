import { HooksRenderer } from "../../shared/hooks/HooksRenderer.ts";
import type { Site } from "../../shared/models/Site.ts";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { TarnDropdown } from "../_components/menus/TarnDropdown.tsx";

export interface MoreMenuItem {
  label: string;
  click: () => void;
  /** False marks the menu as the current tab. */
  enabled?: boolean;
}

/** Leads to pages of add-ons. Only shown if there are any. */
export function MoreMenu({ site }: { site: Site }) {
  const items = HooksRenderer.applyFilters("siteInfoMoreMenu", [], site);
  if (!Array.isArray(items) || items.length === 0) return null;
  return (
    <TarnDropdown
      items={items.map(({ label, click }) => ({ label, onClick: click }))}
      active={items.some(({ enabled }) => enabled === false)}
      offset={[15, -10]}
    >
      <TextButton>More</TextButton>
    </TarnDropdown>
  );
}
