/*
 * Gathers the icon components into one map and exports three gallery examples: a list of those
 * icons with their names, an avatar and the generic site pictures.
 */
import type { ComponentType } from "react";
import type { GalleryExample } from "../../gallery/GalleryExample.ts";
import { Avatar } from "./Avatar.tsx";
import * as icons from "./icons.tsx";
import * as logos from "./ProviderLogo.tsx";
import { genericSitePictures, SitePicture } from "./SitePicture.tsx";
import { SpinnerIcon } from "./SpinnerIcon.tsx";

const { ProviderLogo: _ofAny, ...serviceLogos } = logos;
/**
 * The list renders each entry without props, so a component that needs some can't be in here. If
 * two names are equal, the later one wins.
 */
const all: Record<string, ComponentType> = { ...icons, SpinnerIcon, ...serviceLogos };

export const examples: GalleryExample[] = [
  {
    name: "Icons",
    render: () => (
      <ul style={{ columns: "220px", lineHeight: "28px" }}>
        {Object.entries(all).map(([name, Icon]) => (
          <li key={name} style={{ display: "flex", alignItems: "center", gap: 8 }}>
            <Icon />
            {name}
          </li>
        ))}
      </ul>
    ),
  },
  { name: "Avatar", render: () => <Avatar initials="MR" /> },
  { name: "SitePicture", render: () => genericSitePictures.map((name) => <SitePicture key={name} src={name} />) },
];
