import { mkdtemp, readFile, realpath, rm, stat, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Outputs } from "../../../node/commands/execPromise.ts";
import { createDigest, expectDigest, installAsRoot, moveToTarget } from "../../../node/elevation/installAsRoot.ts";
import { sudo, SudoError } from "../../../node/elevation/sudo.ts";
import { replaceHostsBlock } from "./hostsBlock.ts";

/** The exit codes of the commands that run with administrator rights. */
export const exitCodes = { denied: 100, busy: 101 };
const hasChanged = 102;

const command = [
  `{ true >>"$1" || exit ${exitCodes.denied}; }`,
  `{ ${expectDigest("$1", "$4")} || exit ${hasChanged}; }`,
  'chmod "$2" file',
  'chown "$3" file',
  "sync file",
  // In a container the file is a mount, onto which nothing can be moved.
  `{ ${moveToTarget} || cat file >"$1"; }`,
].join(" && ");

/** Gives the system's hosts file the lines for these domains. People are asked for administrator rights. */
export async function writeHostsFile(hostsFilePath: string, domains: string[]): Promise<Outputs> {
  const write = process.platform === "win32" ? writeOnWindows : writeOnPosix;
  for (;;) {
    // The file may be a link to where the user really keeps it.
    const path = await realpath(hostsFilePath);
    const old = await readFile(path);
    const content = Buffer.from(replaceHostsBlock(old.toString("latin1"), domains), "latin1");
    try {
      return await write(path, old, content);
    } catch (error) {
      // A prompt can stay open for long, and another program may have changed the file meanwhile.
      if (!(error instanceof SudoError) || error.exitCode !== hasChanged) throw error;
    }
  }
}

async function writeOnPosix(path: string, old: Buffer, content: Buffer): Promise<Outputs> {
  const { mode, uid, gid } = await stat(path);
  const args = [(mode & 0o777).toString(8), `${uid}:${gid}`, createDigest(old)];
  return await installAsRoot({ content, target: path, command, args });
}

async function writeOnWindows(path: string, old: Buffer, content: Buffer): Promise<Outputs> {
  const folder = await mkdtemp(join(tmpdir(), "orvel-hosts-"));
  try {
    const source = join(folder, "hosts");
    await writeFile(source, content);
    const quote = (text: string) => `'${text.replaceAll("'", "''")}'`;
    const script = `$ErrorActionPreference = 'Stop'
      function digest($bytes) { [BitConverter]::ToString([Security.Cryptography.SHA256]::Create().ComputeHash($bytes)).Replace('-', '') }
      $target = ${quote(path)}
      try {
        $content = [IO.File]::ReadAllBytes(${quote(source)})
        if ((digest $content) -ne '${createDigest(content)}') { exit 1 }
        if ((digest ([IO.File]::ReadAllBytes($target))) -ne '${createDigest(old)}') { exit ${hasChanged} }
        [IO.File]::WriteAllBytes("$target.orvel", $content)
        [IO.File]::Replace("$target.orvel", $target, [NullString]::Value)
      } catch [UnauthorizedAccessException] { exit ${exitCodes.denied} } catch [IO.IOException] { exit ${exitCodes.busy} }`;
    const encoded = Buffer.from(script, "utf16le").toString("base64");
    return await sudo("powershell", ["-NoProfile", "-EncodedCommand", encoded]);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
