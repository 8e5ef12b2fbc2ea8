import { existsSync } from "node:fs";
import { chmod, writeFile } from "node:fs/promises";
import { hostname } from "node:os";
import { join } from "node:path";
import { ConnectDirection } from "../../../../shared/constants/connect.ts";
import { HostId } from "../../../../shared/constants/siteRecords.ts";
import type { Logger } from "../../../../shared/logging.ts";
import type { Site } from "../../../../shared/models/Site.ts";
import type { ConnectArgs } from "../../../../shared/types/ConnectArgs.ts";
import { KeyedLock } from "../../../../node/KeyedLock.ts";
import { osPath } from "../../../../node/osPath.ts";
import type { AccountsFloor } from "../../../accounts/AccountsFloor.ts";
import { ResponseBodyError } from "../../../accounts/veltrane/ResponseBodyError.ts";
import { SSHKeyService } from "../../../accounts/veltrane/SSHKeyService.ts";
import type { VelTokens } from "../../../accounts/veltrane/VelOAuthService.ts";
import { captureException } from "../../../platform/errorReporting/errorReportingClient.ts";
import { RsyncError } from "../../../platform/ssh/RsyncService.ts";
import { findSite } from "../../../sites/registry/findSite.ts";
import type { SitesFloor } from "../../../sites/SitesFloor.ts";
import type { TransferServices } from "../SiteTransfer.ts";
import { tellFailedTransfer } from "../tellTransferEnd.ts";
import { manifestExcludePatterns } from "../manifests/manifestExcludedFiles.ts";
import { describeFailure } from "./describeFailure.ts";
import { fetchVELExcludes, neverTransferred, readIgnoreFile } from "./fetchVELExcludes.ts";
import type { InstallArgs } from "./findInstall.ts";
import { getInstallHost } from "./installNames.ts";
import { planTransfer } from "./planTransfer.ts";
import {
  type ConnectFileModification,
  itemizedFormat,
  parseItemizedRsyncOutput,
  unreadableFilesCode,
} from "./rsyncOutput.ts";
import { type RsyncCommand, runRsync } from "./runRsync.ts";

export type ConnectServices = Pick<
  AccountsFloor & SitesFloor,
  | "addIpcAsyncListener"
  | "capi"
  | "configTemplates"
  | "errorHandler"
  | "importSite"
  | "rsync"
  | "siteDatabase"
  | "ssh"
  | "sshKey"
  | "userData"
  | "vuzererorServices"
> &
  TransferServices;

interface Transfer {
  connectArgs: ConnectArgs & Pick<InstallArgs, "veltraneInstallName">;
  direction: ConnectDirection;
  /** Where a pull puts what it replaces or deletes, in place of losing it. */
  replacedFiles?: string | undefined;
}

interface SingleFiles {
  veltraneInstallName: string;
  /** Relative to the folders on both sides. */
  filePaths: string[];
}

/** The longest title that all systems can give a key. */
const longestKeyTitle = 60;

const keyLock = new KeyedLock();

/** Reaches the environments on Veltrane: their files by rsync, all else by SSH. */
export class VELBaseService {
  readonly direction?: ConnectDirection;
  protected readonly services: ConnectServices;
  protected readonly logger: Logger;

  constructor(services: ConnectServices) {
    this.services = services;
    this.logger = services.orvelLogger.child({ thread: "main", class: this.constructor.name });
  }

  listen(): void {}

  /** The arguments that make rsync connect to an environment. */
  get rsyncSshFlags(): string[] {
    const options = [
      "-F /dev/null",
      "-o IdentitiesOnly=yes",
      "-o PubkeyAcceptedKeyTypes=+ssh-rsa",
      "-o ServerAliveInterval=60",
      "-o ServerAliveCountMax=120",
      "-o StrictHostKeyChecking=accept-new",
      // The client itself splits this one too, at the blanks that are in many names of users.
      `-o ${quoteForRsync(`UserKnownHostsFile="${this.services.ssh.getDefaultKnownHostsPath()}"`)}`,
      `-i ${quoteForRsync(SSHKeyService.privateKeyPath)}`,
      // Otherwise the client would ask for a password in the terminal from which the application was started, and wait.
      "-o BatchMode=yes",
    ];
    return ["-e", ["ssh", ...options].join(" ")];
  }

  /** The public folder of an environment. */
  rsyncSshConnectionString(installName: string): string {
    return `orvel+rsync+${installName}@${getInstallHost(installName)}:/sites/${installName}/`;
  }

  /** The order of the arguments counts: of the rules about files, the first one that fits does. */
  async getRsyncCmdArgs(options: Transfer & { dryRun?: boolean; includeIgnored?: boolean }): Promise<RsyncCommand[]> {
    const { connectArgs, direction, dryRun = false, includeIgnored = false, replacedFiles } = options;
    const { localSiteId, veltraneInstallName } = connectArgs;
    const steps = planTransfer(connectArgs);
    if (steps.length === 0) return [];
    const { webRoot } = findSite(this.services.siteData, localSiteId).paths;
    const ends = [osPath.maybeConvertToCygwinPath(webRoot, true), this.rsyncSshConnectionString(veltraneInstallName)];
    const [source = "", target = ""] = direction === "push" ? ends : ends.toReversed();
    const isChosen = steps.some(({ fileList }) => fileList);
    // Files are chosen from a list without those that people or the platform leave out. If one of them is left out since then,
    // a push would not bring it, and a pull would fail.
    const ignored = includeIgnored || isChosen ? [] : await readIgnoreFile(join(webRoot, `.vel-${direction}-ignore`));
    const excluded = [
      // These come first, since people's own list may have "+ *.php".
      ...neverTransferred,
      ...(dryRun || isChosen ? manifestExcludePatterns : []),
      ...ignored,
      ...(isChosen ? [] : await fetchVELExcludes()),
    ];
    const log = `/sites/${veltraneInstallName}/_velprivate/orvel-${direction}.log`;
    return steps.map((step, index) => {
      // Each transfer empties the log, since nobody else would.
      const emptyLog = index === 0 ? `: >| ${log} || true; ` : "";
      const output = dryRun
        ? ["--dry-run", `--out-format=${itemizedFormat}`]
        : [`--rsync-path=${emptyLog}exec /usr/bin/rsync --log-file=${log}`, "--verbose", "--out-format=Changed:%n"];
      return {
        ...step,
        args: [
          "--recursive",
          ...(isChosen ? [] : ["--delete"]),
          "--compress",
          "--links",
          "--times",
          ...(replacedFiles
            ? ["--backup", `--backup-dir=${osPath.maybeConvertToCygwinPath(replacedFiles, false)}`]
            : []),
          ...excluded.map((pattern) => `--exclude=${pattern}`),
          ...output,
          ...step.args,
          // On the platform, a link to another folder of this computer would take the place of what is there, and lead nowhere.
          ...(direction === "push" ? ["--copy-unsafe-links"] : []),
          ...this.rsyncSshFlags,
        ],
        source,
        target,
      };
    });
  }

  /** Transfers the chosen files, or all. */
  async processRsyncPushOrPull({
    progress,
    ...transfer
  }: Transfer & { progress?: (text: string) => void }): Promise<void> {
    const { webRoot } = findSite(this.services.siteData, transfer.connectArgs.localSiteId).paths;
    let blocked: string | undefined;
    for (const step of await this.getRsyncCmdArgs(transfer)) {
      const output = await runRsync(this.services, step, progress);
      if (step.makesWay) blocked = /^cannot delete non-empty directory: (.+)$/m.exec(output)?.[1];
    }
    // Before 3.5, rsync says nothing when a folder with other files keeps the place of a ticked one.
    if (blocked) throw new RsyncError(unreadableFilesCode, `"${blocked}"`, "");
    await this.ensureAlwaysPresentFiles(webRoot);
  }

  /** What a push or pull would change. Transfers nothing. */
  async listModifications(options: Transfer & { includeIgnored?: boolean }): Promise<ConnectFileModification[]> {
    const [step] = await this.getRsyncCmdArgs({ ...options, dryRun: true });
    if (!step) throw new Error("Couldn't generate rsync command args for listing modifications.");
    const output = await runRsync(this.services, step).catch((error: unknown) => {
      // One side can't read some files, for instance behind a link to a drive that isn't connected. The list does without them,
      // and without deletions, which rsync leaves out then.
      if (error instanceof RsyncError && error.code === unreadableFilesCode && error.output) return error.output;
      throw error;
    });
    return parseItemizedRsyncOutput(output.split("\n"));
  }

  /** In these files, people can list what pushes and pulls leave alone. */
  async ensureAlwaysPresentFiles(publicFolder: string): Promise<void> {
    for (const name of [".vel-push-ignore", ".vel-pull-ignore"]) {
      const path = join(publicFolder, name);
      await writeFile(path, "", { flag: "a" });
      await chmod(path, 0o644);
    }
  }

  /** Each file is a source of its own: with a pattern, rsync would walk through folders that it may not read. */
  async _syncFiles(source: string, destination: string, filePaths: string[]): Promise<string> {
    const sources = filePaths.map((path) => `${source.replace(/\/+$/, "")}/./${path}`);
    await this.services.ssh.createKnownHostsFolder();
    return await this.services.rsync.run({
      args: ["-avzum", "--relative", ...this.rsyncSshFlags, ...sources, destination],
    });
  }

  async downloadRemoteFiles(request: SingleFiles & { destinationDir: string }): Promise<string> {
    const { destinationDir, filePaths, veltraneInstallName } = request;
    const destination = osPath.maybeConvertToCygwinPath(destinationDir, true);
    return await this._syncFiles(this.rsyncSshConnectionString(veltraneInstallName), destination, filePaths);
  }

  async uploadFilesToRemote(request: SingleFiles & { sourceDir: string }): Promise<string> {
    const { filePaths, sourceDir, veltraneInstallName } = request;
    const source = osPath.maybeConvertToCygwinPath(sourceDir, true);
    return await this._syncFiles(source, this.rsyncSshConnectionString(veltraneInstallName), filePaths);
  }

  /** Returns the output of the command. `prefix` tells the platform what it is for. */
  async sshExec(request: { veltraneInstallName: string; prefix?: string; command: string }): Promise<string> {
    const { command, prefix = "ssh", veltraneInstallName } = request;
    return await this.services.ssh.run({
      username: `orvel+${prefix}+${veltraneInstallName}`,
      host: getInstallHost(veltraneInstallName),
      sshKey: SSHKeyService.privateKeyPath,
      command,
    });
  }

  /** Whether the user's account on the platform has this key. */
  async checkFingerprint(fingerprint: string): Promise<boolean> {
    const keys = await this.services.capi.listSshKeys();
    return keys.some((key) => key.fingerprint === fingerprint);
  }

  /** A key that the account doesn't know may have been made for another one, so it gets a new one. */
  async ensureSSHKey(): Promise<void> {
    const { capi, sshKey } = this.services;
    await keyLock.run("SSH key", async () => {
      const fingerprint = await sshKey.getSSHKeyFingerprint();
      const isComplete = fingerprint && existsSync(SSHKeyService.privateKeyPath);
      if (isComplete && (await this.checkFingerprint(fingerprint))) return;
      await sshKey.removeSSHKey();
      await sshKey.generateSSHKey(`Orvel Connect for ${hostname()}`.slice(0, longestKeyTitle));
      const publicKey = await sshKey.getSSHPublicKey();
      if (!publicKey) throw new Error("Error ensuring public key is submitted to CAPI.");
      await capi.createSshKey(publicKey);
    });
  }

  /** Tells people that a push or pull has failed, and what that has left. */
  errorHandler(error: unknown, site: Pick<Site, "id">, outcome = ""): void {
    const eventId = captureException(error);
    const capiErrors = error instanceof ResponseBodyError ? error.responseJson : undefined;
    this.logger.error("Error in Veltrane connect", { eventId, error, capiErrors });
    const direction = this.direction ?? ConnectDirection.PULL;
    const isSignedIn = Boolean(this.services.userData.get<VelTokens>("velOAuth", {}).accessToken);
    const reason = describeFailure(error, { direction, isSignedIn });
    tellFailedTransfer(this.services, { siteId: site.id, hostId: HostId.VEL, direction, reason, outcome });
  }
}

/** rsync splits its command line itself, and takes two quotation marks for one within the text. */
const quoteForRsync = (text: string) => `'${text.replaceAll("'", "''")}'`;
