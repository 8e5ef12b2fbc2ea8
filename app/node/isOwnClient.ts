import { execFileSync } from "node:child_process";
import { closeSync, existsSync, openSync, readFileSync, readSync } from "node:fs";

interface Connection {
  localAddress?: string | undefined;
  localPort?: number | undefined;
  remoteAddress?: string | undefined;
  remotePort?: number | undefined;
}

type RunProgram = (program: string, args: string[]) => string;

/** The owner of a connection never changes, and asking takes a while on some systems. */
const known = new WeakMap<Connection, boolean>();

/** Whether the client of a local connection runs as this user. Every user of this machine can connect. */
export function isOwnClient(connection: Connection): boolean {
  const isOwn = known.get(connection) ?? findOwner(connection, process.platform);
  known.set(connection, isOwn);
  return isOwn;
}

/** All addresses, or those of loopback. The kernel writes each group of four bytes backwards. */
const reachedByLoopback = /^(0100007F|0{8}|0{32}|0{24}01000000|0{16}FFFF00000100007F):/;

/** The length of a line in the kernel's list. */
const lineLength = 150;

/**
 * Whether another person who uses this machine has a server at this port. Accounts of the system don't count: some servers
 * run as those. Only Linux tells it without another program.
 */
export function isTakenByOthers(port: number): boolean {
  return listServerOwners(port).some(isAnotherPerson);
}

/**
 * Whether a server at this port can be trusted with what is meant for this user. Ask this after somebody has answered there,
 * and not whether others have the port: they can leave it in that very moment, and take it again.
 */
export function isOwnServer(port: number): boolean {
  const owners = listServerOwners(port);
  return !canTellOwners || (owners.length > 0 && !owners.some(isAnotherPerson));
}

const canTellOwners = process.platform === "linux" && existsSync("/proc/net/tcp");

function listServerOwners(port: number): number[] {
  return canTellOwners ? ["tcp", "tcp6"].flatMap((protocol) => findServerOwner(protocol, port) ?? []) : [];
}

const isAnotherPerson = (owner: number): boolean => owner >= 1000 && owner !== process.getuid!();

/** Reads no more of the list than it must: servers come first, and to go through all connections takes the kernel 10 ms. */
function findServerOwner(protocol: string, port: number): number | undefined {
  const ending = formatPort(port);
  let file: number | undefined;
  try {
    file = openSync(`/proc/net/${protocol}`, "r");
    const buffer = Buffer.alloc(lineLength);
    let text = "";
    for (let length; (length = readSync(file, buffer)) > 0;) {
      const lines = (text + buffer.toString("latin1", 0, length)).split("\n");
      text = lines.pop()!;
      for (const line of lines) {
        const [number, local, , state, , , , owner] = line.trim().split(/\s+/);
        if (number === "sl") continue;
        if (state !== "0A") return undefined;
        if (local?.endsWith(ending) && reachedByLoopback.test(local)) return Number(owner);
      }
    }
  } catch {
    // Without IPv6, the second list doesn't exist.
  } finally {
    if (file !== undefined) closeSync(file);
  }
  return undefined;
}

const formatPort = (port: number): string => `:${port.toString(16).toUpperCase().padStart(4, "0")}`;

export function findOwner(connection: Connection, platform: NodeJS.Platform, run = runProgram): boolean {
  if (platform === "linux") return isOwnOnLinux(connection);
  const { localPort = 0, remotePort = 0 } = connection;
  if (platform === "darwin") {
    // The other end of the connection belongs to this process.
    const selection = ["-a", "-u", String(process.getuid?.()), "-p", `^${process.pid}`, `-iTCP:${remotePort}`];
    return run("/usr/sbin/lsof", ["-nP", "-t", ...selection]).trim() !== "";
  }
  return isOwnOnWindows(localPort, remotePort, run);
}

/** Root counts as this user too, since it can read everything anyway. */
function isOwnOnLinux({ localAddress, localPort, remoteAddress, remotePort }: Connection): boolean {
  // The ports are not enough: from another address, others can use the same ones as this user. Who has closed the connection by
  // now is in no list, and would pass for this user.
  const [server, client] = [formatEnd(localAddress, localPort), formatEnd(remoteAddress, remotePort)];
  const owners = ["tcp", "tcp6"].flatMap(readSockets).flatMap((line) => {
    const [, local, remote, , , , , owner, , inode] = line.trim().split(/\s+/);
    // Many kernels list closed sockets as owned by root, whoever owned them. Their inode is 0.
    return local?.endsWith(client) && remote?.endsWith(server) && inode !== "0" ? Number(owner) : [];
  });
  return owners.length > 0 && owners.every((owner) => owner === 0 || owner === process.getuid!());
}

/** Our servers that ask this have an IPv4 address. Clients may list theirs as a part of IPv6. */
function formatEnd(address = "", port = 0): string {
  const bytes = address.split(".").map((part) => Number(part).toString(16).toUpperCase().padStart(2, "0"));
  return bytes.toReversed().join("") + formatPort(port);
}

function readSockets(protocol: string): string[] {
  try {
    return readFileSync(`/proc/net/${protocol}`, "latin1").split("\n");
  } catch {
    // Without IPv6, the second list doesn't exist. A client that is in neither list is refused.
    return [];
  }
}

function isOwnOnWindows(serverPort: number, clientPort: number, run: RunProgram): boolean {
  const rows = run("netstat", ["-ano", "-p", "TCP"]).split("\n");
  const row = rows
    .map((line) => line.trim().split(/\s+/))
    .find(([, local, remote]) => local?.endsWith(`:${clientPort}`) && remote?.endsWith(`:${serverPort}`));
  try {
    // Signal 0 does nothing, but Windows refuses it for programs of other users.
    return row !== undefined && process.kill(Number(row.at(-1)), 0);
  } catch {
    return false;
  }
}

function runProgram(program: string, args: string[]): string {
  try {
    return execFileSync(program, args, { encoding: "utf8", stdio: ["ignore", "pipe", "ignore"], windowsHide: true });
  } catch {
    // `lsof` fails if it finds nothing.
    return "";
  }
}
