import type { ComponentType } from "react";
import { HooksRenderer } from "../../shared/hooks/HooksRenderer.ts";
import type { SettingsPageProps } from "./SettingsPage.tsx";

/** What the components of an add-on's pane get, besides the item's `sectionsProps`. */
export interface AddonPaneProps extends SettingsPageProps {
  /** The pane's Apply button is disabled until a component calls this with `false`. */
  setApplyButtonDisabled: (isDisabled: boolean) => void;
}

export interface PreferencesRow {
  name: string;
  component: ComponentType<AddonPaneProps>;
}

export interface PreferencesSection {
  subHeader?: string;
  rows: PreferencesRow | readonly PreferencesRow[];
}

/** A pane that an add-on adds to the preferences. */
export interface PreferencesMenuItem {
  /** The last part of the pane's route. */
  path: string;
  displayName: string;
  /** A component takes the place of the whole list. */
  sections?: readonly PreferencesSection[] | ComponentType<AddonPaneProps>;
  onApply: () => void;
  sectionsProps?: Record<string, unknown>;
}

/** Leaves out what can't be a pane. */
export function getAddonMenuItems(): readonly PreferencesMenuItem[] {
  const items: readonly (Partial<PreferencesMenuItem> | null)[] = HooksRenderer.applyFilters(
    "preferencesMenuItems",
    [],
  );
  return items.filter((item): item is PreferencesMenuItem => Boolean(item?.path && item.displayName));
}
