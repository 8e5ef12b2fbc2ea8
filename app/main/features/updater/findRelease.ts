import { crc32 } from "node:zlib";
import { lt } from "semver";
import { updaterUrls } from "../../../shared/constants/updaterUrls.ts";
import { getOrvelChannel, isOrvelBeta } from "../../../shared/helpers/buildChannel.ts";
import { type MachineInfo, processContext } from "../../../shared/processContext.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";

/** A release as the feed describes it. */
export interface ReleaseRecord {
  version: string;
  notes?: string;
  /** The installer on Windows, the packed application on macOS. */
  url: string;
  /** The page with the release notes. */
  changelogUrl: string;
  rollout?: { autoUpdate?: boolean; rolloutPercentage?: number };
}

/** Where the release records of one version are, by platform. */
type ReleaseManifest = Partial<Record<string, { update?: string }>>;

export interface ReleaseSearch {
  /** For example `win32-x64-production`. */
  platform: string;
  /** The user hasn't asked for it. Some releases are only offered to those who ask. */
  automatedCheck?: boolean;
  /** Also finds releases that only some machines get for now. */
  skipRollout?: boolean;
  /** Also finds a release that is not newer than this version. */
  forceUpgrade?: boolean;
}

type Collaborators = Pick<SitesFloor, "httpGateway" | "userData">;

/** How many releases before the newest one are tried. */
const MAX_VERSION_CHECK = 5;
const timeoutMs = 5000;

export class ReleaseArchError extends Error {
  override readonly name = "ReleaseArchError";
  readonly env = { platform: process.platform, arch: process.arch, channel: getOrvelChannel() };
  readonly releaseManifest: object;

  constructor(message: string, releaseManifest: object = {}) {
    super(message);
    this.releaseManifest = releaseManifest;
  }
}

/**
 * Returns the newest release for this machine, or null if there is none that is newer than the running version. Some
 * releases first go to a part of all machines; the others get the release before it.
 */
export async function findRelease(services: Collaborators, search: ReleaseSearch): Promise<ReleaseRecord | null> {
  const { id, alwaysAutoUpdate } = services.userData.get<MachineInfo & { alwaysAutoUpdate?: boolean }>("machine-info", {
    id: null,
  });
  for (let age = 0; age <= MAX_VERSION_CHECK; age++) {
    const manifest = await readManifest(services, age);
    const entry = manifest[search.platform];
    if (!entry) throw new ReleaseArchError("Current platform not found in Releases Manifest.", manifest);
    if (!entry.update) return null;

    const release = updateReleaseSchema(await readJson(services, entry.update));
    const { autoUpdate, rolloutPercentage } = release.rollout ?? {};
    if (autoUpdate === false && search.automatedCheck && !search.skipRollout) return null;
    const isForAll = rolloutPercentage === undefined || alwaysAutoUpdate || search.skipRollout;
    if (isForAll || isMachineIncludedInRollout(id ?? "", rolloutPercentage)) {
      return search.forceUpgrade || lt(processContext.orvelVersion!, release.version) ? release : null;
    }
  }
  return null;
}

/** Each machine has a fixed place in the order in which releases are rolled out. */
export function isMachineIncludedInRollout(machineId: string, percentage: number): boolean {
  return crc32(machineId) < (0xff_ff_ff_ff / 100) * percentage;
}

async function readManifest(services: Collaborators, age: number): Promise<ReleaseManifest> {
  const [newest, releases] = isOrvelBeta()
    ? [updaterUrls.ORVEL_BETA_CHANNEL, updaterUrls.ORVEL_RELEASES_BETA]
    : [updaterUrls.ORVEL_STABLE_CHANNEL, updaterUrls.ORVEL_RELEASES];
  if (age === 0) return await readJson(services, newest);
  const index = await readJson<{ version: string; build_number: string | number }[]>(services, releases);
  const { version, build_number: build } = index[age]!;
  return await readJson(services, `${updaterUrls.ORVEL_RELEASE_ARCHIVE_BASE}/${version}+${build}/updates.json`);
}

async function readJson<Value>({ httpGateway }: Collaborators, url: string): Promise<Value> {
  const value = await httpGateway.jsonRequest(url, { timeout: timeoutMs });
  if (typeof value !== "object" || value === null) throw new Error("The answer is no list of releases.");
  return value as Value;
}

/** Older records have a name instead of a version. */
function updateReleaseSchema(record: ReleaseRecord & { name?: string }): ReleaseRecord {
  const { notes, ...release } = { ...record, version: record.version || record.name! };
  return notes && notes !== release.version ? { ...release, notes } : release;
}
