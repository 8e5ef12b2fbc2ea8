import { once } from "node:events";
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type ParsedKey, Server, utils } from "ssh2";
import { afterEach, beforeEach, expect, test } from "vitest";
import { findFreePorts } from "../../../../test/support/findFreePorts.ts";
import { isFullDisk } from "../../../node/isFullDisk.ts";
import { processContext } from "../../../shared/processContext.ts";
import { SshService } from "./SshService.ts";

const resourcesPath = join(import.meta.dirname, "../../../../extraResources");
/** The library makes some keys of the kind ed25519 that it can't read itself. */
const createKeys = () => utils.generateKeyPairSync("ecdsa", { bits: 256 });
const userKeys = createKeys();

let home: string;
let server: Server;
let logged: string[];
let ssh: SshService;
let request: { username: string; host: string; sshKey: string; sshArgs: string[] };

/** Accepts clients with the user's key, and answers a command with the user's name and the command. */
async function startServer(port: number): Promise<void> {
  const { private: hostKey } = createKeys();
  const userKey = utils.parseKey(userKeys.public) as ParsedKey;
  server = new Server({ hostKeys: [hostKey] }, (client) => {
    let user = "";
    // A client that rejects this host closes the connection.
    client.on("error", () => undefined);
    client.on("authentication", (context) => {
      user = context.username;
      const isKnown = context.method === "publickey" && context.key.data.equals(userKey.getPublicSSH());
      if (isKnown) context.accept();
      // A client must not ask the user for a password.
      else context.reject(["publickey", "password"]);
    });
    client.on("session", (accept) => {
      accept().on("exec", (acceptCommand, _reject, { command }) => {
        const channel = acceptCommand();
        channel.write(`${user} runs ${command}\n`);
        if (command.includes("wait")) return;
        if (command.includes("fail")) channel.stderr.write("No space left on device\n");
        channel.exit(command.includes("fail") ? 3 : 0);
        channel.end();
      });
    });
  }).listen(port, "127.0.0.1");
  await once(server, "listening");
}

beforeEach(async () => {
  home = mkdtempSync(join(tmpdir(), "orvel ssh "));
  processContext.homePath = home;
  processContext.shellPaths = { appPath: home, resourcesPath, userDataPath: home };
  logged = [];
  const log = (message: string) => void logged.push(message);
  const logger = { debug: log, silly: log, warn: log };
  ssh = new SshService({ orvelLogger: { child: () => logger } } as unknown as ConstructorParameters<
    typeof SshService
  >[0]);
  const sshKey = join(home, "my key");
  writeFileSync(sshKey, userKeys.private, { mode: 0o600 });
  const [port] = await findFreePorts(1);
  await startServer(port!);
  request = { username: "orvel+ssh+shop", host: "127.0.0.1", sshKey, sshArgs: ["-p", String(port)] };
});
afterEach(() => {
  server.close();
  rmSync(home, { recursive: true });
});

test("a command runs as one word on a host, whose key is kept from then on", async () => {
  const command = `wp option get 'home' && echo "$(id)"`;
  const word = `'wp option get '\\''home'\\'' && echo "$(id)"'`;
  expect(await ssh.run({ ...request, command })).toBe(`orvel+ssh+shop runs ${word}\n`);
  expect(statSync(join(home, ".ssh")).mode & 0o777).toBe(0o700);
  expect(readFileSync(ssh.getDefaultKnownHostsPath(), "utf8")).toMatch(/^\[127\.0\.0\.1\]:\d+ ecdsa-sha2-nistp256 /);
  const failure = await ssh.run({ ...request, command: "fail" }).catch((error: unknown) => error);
  expect(failure).toMatchObject({ message: "ssh process existed with code 3" });
  // People would look at their own disk.
  expect(isFullDisk(failure)).toBe(false);

  const [, port] = request.sshArgs;
  await new Promise((resolve) => server.close(resolve));
  await startServer(Number(port));
  await expect(ssh.run({ ...request, command })).rejects.toThrow("ssh process existed with code 255");
  expect(logged.join("")).toContain("REMOTE HOST IDENTIFICATION HAS CHANGED");
});

test("a user without the right key is refused", async () => {
  writeFileSync(request.sshKey, createKeys().private);
  const cause = expect.stringContaining("Permission denied (publickey") as string;
  await expect(ssh.run({ ...request, command: "id" })).rejects.toMatchObject({ code: 255, cause });
});

test("a user name that looks like an option is none", async () => {
  // As an option, it would make the client print its version and succeed.
  await expect(ssh.run({ ...request, username: "-V", command: "id" })).rejects.toThrow("code 255");
});

test("no connection outlives the application", async () => {
  const outcome = ssh.run({ ...request, command: "wait" });
  await expect.poll(() => logged.at(-1)).toContain("runs 'wait'");
  ssh.onDestroy();
  await expect(outcome).rejects.toThrow("aborted");
  // This would wait for open connections.
  await new Promise((resolve) => server.close(resolve));
});
