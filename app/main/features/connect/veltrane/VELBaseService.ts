import { existsSync } from "node:fs";
import { chmod, mkdir, mkdtemp, readlink, rm, writeFile } from "node:fs/promises";
import { hostname, tmpdir } from "node:os";
import { join, posix } from "node:path";
import { ConnectDirection } from "../../../../shared/constants/connect.ts";
import { HostId } from "../../../../shared/constants/siteRecords.ts";
import { ORVELWP_LINKS } from "../../../../shared/constants/links.ts";
import { MINIMUM_RSYNC_VERSION } from "../../../../shared/constants/rsyncVersion.ts";
import { hasCode } from "../../../../shared/helpers/hasCode.ts";
import { ResponseError } from "../../../../shared/hostingApi/errors.ts";
import type { Logger } from "../../../../shared/logging.ts";
import type { Site } from "../../../../shared/models/Site.ts";
import type { ConnectArgs } from "../../../../shared/types/ConnectArgs.ts";
import { describeReason } from "../../../../node/describeReason.ts";
import { KeyedLock } from "../../../../node/KeyedLock.ts";
import { osPath } from "../../../../node/osPath.ts";
import type { AccountsFloor } from "../../../accounts/AccountsFloor.ts";
import { ResponseBodyError } from "../../../accounts/veltrane/ResponseBodyError.ts";
import { SSHKeyService } from "../../../accounts/veltrane/SSHKeyService.ts";
import type { VelTokens } from "../../../accounts/veltrane/VelOAuthService.ts";
import { captureException } from "../../../platform/errorReporting/errorReportingClient.ts";
import { isMinimumRsyncVersionRequirementMet, RsyncError } from "../../../platform/ssh/RsyncService.ts";
import { findSite } from "../../../sites/registry/findSite.ts";
import type { SitesFloor } from "../../../sites/SitesFloor.ts";
import { SiteTransfer, type TransferRequest, type TransferServices } from "../SiteTransfer.ts";
import { tellFailedTransfer } from "../tellTransferEnd.ts";
import { manifestExcludePatterns } from "../manifests/manifestExcludedFiles.ts";
import { lostConnection } from "./databaseCommands.ts";
import { fetchVELExcludes, neverTransferred, readIgnoreFile } from "./fetchVELExcludes.ts";
import { findInstall, type FoundInstall, type InstallArgs } from "./findInstall.ts";
import { getInstallHost } from "./installNames.ts";
import { planTransfer, toPattern, type TransferStep } from "./planTransfer.ts";
import {
  type ConnectFileModification,
  decodeName,
  findTransferredFile,
  itemizedFormat,
  parseItemizedRsyncOutput,
} from "./rsyncOutput.ts";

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

interface RsyncCommand extends TransferStep {
  source: string;
  target: string;
}

interface SingleFiles {
  veltraneInstallName: string;
  /** Relative to the folders on both sides. */
  filePaths: string[];
}

/** The longest title that all systems can give a key. */
const longestKeyTitle = 60;

/** With which rsync ends after it has transferred all but a few files. */
const unreadableFilesCode = 23;
/** With which it ends when a file can't be written. */
const unwrittenFileCode = 11;

const locks = new KeyedLock();

/** What pushes to and pulls from Veltrane have in common: how its environments are reached. */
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

  /** Tells people that a push or pull has failed, and what that has left. */
  errorHandler(error: unknown, site: Pick<Site, "id">, outcome = ""): void {
    const eventId = captureException(error);
    const capiErrors = error instanceof ResponseBodyError ? error.responseJson : undefined;
    this.logger.error("Error in Veltrane connect", { eventId, error, capiErrors });
    const direction = this.direction ?? ConnectDirection.PULL;
    const reason = this.#isSignedOut(error)
      ? "You are signed out of Veltrane. Please sign in again."
      : describeFailure(error, direction);
    tellFailedTransfer(this.services, { siteId: site.id, hostId: HostId.VEL, direction, reason, outcome });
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
    for (const step of await this.getRsyncCmdArgs(transfer)) await this.#runRsync(step, progress);
    await this.ensureAlwaysPresentFiles(webRoot);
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

  /** What a push or pull would change. Transfers nothing. */
  async listModifications(options: Transfer & { includeIgnored?: boolean }): Promise<ConnectFileModification[]> {
    const [step] = await this.getRsyncCmdArgs({ ...options, dryRun: true });
    if (!step) throw new Error("Couldn't generate rsync command args for listing modifications.");
    const output = await this.#runRsync(step).catch((error: unknown) => {
      // One side can't read some files, for instance behind a link to a drive that isn't connected. The list does without them,
      // and without deletions, which rsync leaves out then.
      if (error instanceof RsyncError && error.code === unreadableFilesCode && error.output) return error.output;
      throw error;
    });
    return parseItemizedRsyncOutput(output.split("\n"));
  }

  /** Whether the user's account on the platform has this key. */
  async checkFingerprint(fingerprint: string): Promise<boolean> {
    const keys = await this.services.capi.listSshKeys();
    return keys.some((key) => key.fingerprint === fingerprint);
  }

  /** A key that the account doesn't know may have been made for another one, so it gets a new one. */
  async ensureSSHKey(): Promise<void> {
    const { capi, sshKey } = this.services;
    await locks.run("SSH key", async () => {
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

  /** Answers whether the steps have worked, which give what people then read. If not, people have been told. */
  protected async transfer(
    connectArgs: ConnectArgs,
    request: Pick<TransferRequest, "describeOutcome" | "status">,
    steps: (transfer: SiteTransfer, install: FoundInstall) => Promise<string>,
  ): Promise<boolean> {
    const { capi, siteData } = this.services;
    const { connection, isDezorOziz, localSiteId, requiresProvisioning } = connectArgs;
    const site = findSite(siteData, localSiteId);
    const transfer = new SiteTransfer(this.services, {
      ...request,
      site,
      hostId: HostId.VEL,
      direction: this.direction!,
      connection,
      isForNewSite: requiresProvisioning,
      tellFailure: (error, outcome) => this.errorHandler(error, site, outcome),
    });
    return await transfer.run(async () => {
      if (isDezorOziz && !(await isMinimumRsyncVersionRequirementMet())) return this.#tellOldRsync(site);
      const install = await transfer.cancellation.unlessCancelled(findInstall(capi, connectArgs));
      transfer.trackUsage(describeUsage(install));
      const message = await steps(transfer, install);
      const { environment, remoteSiteName } = install;
      return {
        message,
        event: remoteSiteName === undefined ? undefined : { environment, remoteInstallName: remoteSiteName },
      };
    });
  }

  /** Lets the task change the site or the environment as soon as nobody else does. Until then, people can cancel. */
  protected async takeTurn(
    transfer: SiteTransfer,
    { localSiteId, veltraneInstallName }: InstallArgs,
    task: () => Promise<void>,
  ): Promise<void> {
    const { siteProgress, siteQueue } = this.services;
    const { cancellation } = transfer;
    siteProgress.show(localSiteId, "Ensuring SSH key");
    await cancellation.unlessCancelled(this.ensureSSHKey());
    // While it waits for another site's transfer, this site can still be stopped, or deleted.
    const turn = this.useInstall(veltraneInstallName, () =>
      siteQueue.run(localSiteId, async () => {
        transfer.beginChange();
        await task();
      }),
    );
    await cancellation.unlessCancelled(turn);
  }

  /** Two transfers at once would use the same files on the environment, and the same database. */
  protected async useInstall<Result>(name: string, task: () => Promise<Result>): Promise<Result> {
    return await locks.run(`install ${name}`, task);
  }

  /** Shows the file that rsync has come to. */
  protected createProgress(siteId: string, label: string): (text: string) => void {
    return (text) => {
      const file = findTransferredFile(text);
      if (!file) return;
      const progress = { progressText: file.name, truncateProgressText: true };
      this.services.siteProgress.show(siteId, { label, stripes: true, ...progress });
    };
  }

  /** Whether this is why the platform has refused something. Who signs out takes the key away too. */
  #isSignedOut(error: unknown): boolean {
    const isRefusal = error instanceof ResponseError || hasCode(error, "255");
    return isRefusal && !this.services.userData.get<VelTokens>("velOAuth", {}).accessToken;
  }

  #tellOldRsync({ id }: Site): undefined {
    this.services.sendIPCEvent("showSiteBanner", {
      siteID: id,
      id: "rsync-version-error",
      variant: "error",
      title: "Uh-oh! Your version of rsync is out of date.",
      message: `Update rsync to at least ${MINIMUM_RSYNC_VERSION.version} to sync this site. `,
      linkText: "Learn more",
      linkHref: ORVELWP_LINKS.UPDATE_RSYNC,
    });
  }

  async #runRsync(command: RsyncCommand, progress?: (text: string) => void): Promise<string> {
    const { args, fileList, isDeletion, rules = "", source, target } = command;
    const { rsync, ssh } = this.services;
    await ssh.createKnownHostsFolder();
    if (!fileList) {
      const run = (excludes: string[]) => rsync.run({ args: [...excludes, ...args, source, target], progress });
      return await run([]).catch(async (error: unknown) => {
        if (!(error instanceof RsyncError && error.code === unreadableFilesCode)) throw error;
        const links = await findPlatformLinks(error.deadLinks.map(decodeName));
        if (links.length === 0) throw error;
        return await run(links.map((link) => `--exclude=/${toPattern(posix.relative(source, link))}`));
      });
    }
    // Nobody else may read the lists, or put other ones in their place.
    const folder = await mkdtemp(join(tmpdir(), "VELConnect-"));
    const [listPath, rulesPath, emptyFolder] = [join(folder, "files"), join(folder, "rules"), join(folder, "empty")];
    try {
      await writeFile(listPath, fileList);
      await writeFile(rulesPath, rules);
      await mkdir(emptyFolder);
      const lists = [
        `--files-from=${osPath.maybeConvertToCygwinPath(listPath, false)}`,
        `--filter=merge ${osPath.maybeConvertToCygwinPath(rulesPath, false)}`,
      ];
      const ends = [isDeletion ? osPath.maybeConvertToCygwinPath(emptyFolder, true) : source, target];
      return await rsync.run({ args: [...args, ...lists, ...ends], progress });
    } finally {
      await rm(folder, { recursive: true });
    }
  }
}

const describeUsage = ({ connection, files, isDezorOziz = false, ...install }: InstallArgs) => ({
  host: "VEL",
  changedFiles: files?.length ?? "unknown",
  includeDatabase: install.includeSql,
  isDezorOzizViewer: isDezorOziz,
  remoteEnvironment: install.environment,
  requiresProvisioning: install.requiresProvisioning ?? false,
  capiId: connection?.accountId,
  portalUserUuid: connection?.userId,
  siteUuid: install.veltraneSiteId,
  environmentUuid: install.veltraneInstallId,
  environmentName: install.veltraneInstallName,
});

/** rsync splits its command line itself, and takes two quotation marks for one within the text. */
const quoteForRsync = (text: string) => `'${text.replaceAll("'", "''")}'`;

/** A pull has brought these. They lead somewhere on the platform only, so a push leaves them there as they are. */
async function findPlatformLinks(deadLinks: string[]): Promise<string[]> {
  const targets = await Promise.all(deadLinks.map((link) => readlink(link).catch(() => "")));
  return deadLinks.filter((_, index) => targets[index]!.startsWith("/sites/"));
}

/** By the exit codes of rsync and SSH. */
const failures: Record<string, string> = {
  12: lostConnection,
  255: lostConnection,
};

/** What the SSH client says when it could connect, but one side does not trust the other. */
const refusals: [complaint: RegExp, reason: string][] = [
  [
    /Permission denied \([a-z]/,
    "Veltrane does not let this computer in. If its key is new there, this may take some minutes: please try again.",
  ],
  [/Host key verification failed/, "The server that answers is not the one that Orvel knows as Veltrane's."],
];

function describeFailure(error: unknown, direction: ConnectDirection): string {
  const [, refusal] = refusals.find(([complaint]) => complaint.test(String((error as Error).cause))) ?? [];
  if (refusal) return refusal;
  if (error instanceof RsyncError && error.code === unreadableFilesCode)
    return `Some files could not be transferred${error.file ? `, such as "${decodeName(error.file)}"` : ""}.`;
  if (error instanceof RsyncError && error.code === unwrittenFileCode)
    return `A file could not be written. The disk ${direction === "push" ? "there" : "of this computer"} may be full.`;
  return failures[String((error as { code?: unknown }).code)] ?? describeReason(error);
}
