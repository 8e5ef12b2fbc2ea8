import { mkdir, readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { KeyedLock } from "../../../node/KeyedLock.ts";
import { replaceFile } from "../../../node/files/replaceFile.ts";
import { hasCode } from "../../../shared/helpers/hasCode.ts";
import type { Logger } from "../../../shared/logging.ts";
import { processContext } from "../../../shared/processContext.ts";
import { runWorker } from "../../platform/workers/runWorker.ts";
import type { AccountsFloor } from "../AccountsFloor.ts";
import { getFingerprint } from "./sshPublicKey.ts";

/** Both as text: an OpenSSH public-key line, and a private key in PEM form without a passphrase. */
export interface SSHKeyPair {
  publicKey: string;
  privateKey: string;
}

/** The application's own key, with which pushes and pulls reach Veltrane's servers. */
export class SSHKeyService {
  static readonly sshKeyName = "vel-connect";
  readonly #services: Pick<AccountsFloor, "addIpcAsyncListener">;
  readonly #logger: Logger;
  /** Otherwise two generations at once could leave files that don't belong together. */
  readonly #lock = new KeyedLock();

  constructor(services: Pick<AccountsFloor, "addIpcAsyncListener" | "orvelLogger">) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "SSHKeyService" });
  }

  static get sshKeyDirectory(): string {
    return join(processContext.shellPaths!.userDataPath, "ssh");
  }

  static get privateKeyPath(): string {
    return join(SSHKeyService.sshKeyDirectory, SSHKeyService.sshKeyName);
  }

  static get publicKeyPath(): string {
    return `${SSHKeyService.privateKeyPath}.pub`;
  }

  listen(): void {
    const { addIpcAsyncListener } = this.#services;
    addIpcAsyncListener("capi:generateSshKey", (comment) => this.generateSSHKey(comment));
    addIpcAsyncListener("capi:getSSHKeyFingerprint", () => this.getSSHKeyFingerprint());
    addIpcAsyncListener("capi:getSSHPublicKey", () => this.getSSHPublicKey());
  }

  /** Replaces the pair. This takes a moment, so another process does it. */
  async generateSSHKey(comment: string): Promise<void> {
    await this.#lock.run("pair", async () => {
      const worker = fileURLToPath(new URL("SSHKeyWorker.ts", import.meta.url));
      const { publicKey, privateKey } = await runWorker<SSHKeyPair>(worker, { comment });
      await mkdir(SSHKeyService.sshKeyDirectory, { recursive: true, mode: 0o700 });
      // The public key tells whether there is a pair, so it goes first and comes last.
      await rm(SSHKeyService.publicKeyPath, { force: true });
      replaceFile(SSHKeyService.privateKeyPath, privateKey, { mode: 0o600 });
      replaceFile(SSHKeyService.publicKeyPath, publicKey);
    });
  }

  /** Returns null if there is no usable file. */
  async getSSHPublicKey(): Promise<string | null> {
    this.#logger.info("Retrieving SSH Public Key from disk...");
    try {
      const publicKey = await readFile(SSHKeyService.publicKeyPath, "ascii");
      if (!publicKey) throw new Error("public key empty");
      return publicKey;
    } catch (error) {
      if (hasCode(error, "ENOENT")) this.#logger.info("No SSH Public Key file exists.");
      else this.#logger.error("Error reading SSH public key file: ", { error });
      return null;
    }
  }

  /** Fails if the file contains something else than an RSA key. */
  async getSSHKeyFingerprint(): Promise<string | null> {
    const publicKey = await this.getSSHPublicKey();
    return publicKey && getFingerprint(publicKey);
  }

  /** Deletes the whole folder. */
  async removeSSHKey(): Promise<void> {
    await this.#lock.run("pair", () => rm(SSHKeyService.sshKeyDirectory, { recursive: true, force: true }));
  }
}
