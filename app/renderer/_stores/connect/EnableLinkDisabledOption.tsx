import type { TrackedElement } from "../../../shared/analytics/trackElements.ts";
import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import { TextButtonExternal } from "../../_components/buttons/TextButtonExternal.tsx";

interface EnableLinkDisabledOptionProps {
  /** Such as "Staging". */
  environment: string;
  /** Where people can get it. */
  href: string;
  trackingKey: TrackedElement;
}

/** Stands below an environment that a remote site doesn't have. */
export const EnableLinkDisabledOption = ({ environment, href, trackingKey }: EnableLinkDisabledOptionProps) => (
  <TextButtonExternal inline href={href} {...getElTrackAttrs(trackingKey)}>
    Enable {environment}
  </TextButtonExternal>
);
