import { once } from "node:events";
import { type AddressInfo, connect, createServer } from "node:net";
import { expect, test } from "vitest";
import { canBecomeAnother, listenAsAnother } from "../../test/support/listenAsAnother.ts";
import { findOwner, isOwnServer, isTakenByOthers } from "./isOwnClient.ts";

const connection = { localPort: 10010, remotePort: 50123 };
/** No process has this id. */
const gone = 2 ** 31 - 1;

const netstat = (pid: number) => `
Active Connections

  Proto  Local Address          Foreign Address        State           PID
  TCP    127.0.0.1:10010        0.0.0.0:0              LISTENING       ${process.pid}
  TCP    127.0.0.1:10010        127.0.0.1:50123        ESTABLISHED     ${process.pid}
  TCP    127.0.0.1:50123        127.0.0.1:10010        ESTABLISHED     ${pid}\r
`;

test.each([
  ["darwin", "4242\n", true],
  ["darwin", "", false],
  ["win32", netstat(process.pid), true],
  ["win32", netstat(gone), false],
  ["win32", "", false],
] as const)("on %s, the owner of a connection is found in %j", (platform, output, isOwn) => {
  expect(findOwner(connection, platform, () => output)).toBe(isOwn);
});

test.runIf(process.platform === "linux")("who has gone does not pass for a client with the same port", async () => {
  const server = createServer().listen(0, "127.0.0.1");
  await once(server, "listening");
  const { address: localAddress, port: localPort } = server.address() as AddressInfo;
  const enter = async (remoteAddress: string, remotePort?: number) => {
    const client = connect({ port: localPort, host: localAddress, localAddress: remoteAddress, localPort: remotePort });
    await once(client, "connect");
    return { client, connection: { localAddress, localPort, remoteAddress, remotePort: client.localPort } };
  };
  const one = await enter("127.0.0.1");
  const other = await enter("127.0.0.2", one.client.localPort);
  const look = () => [one, other].map((each) => findOwner(each.connection, "linux"));
  expect(look()).toEqual([true, true]);
  await once(other.client.destroy(), "close");
  expect(look()).toEqual([true, false]);
  one.client.destroy();
  server.close();
});

test.runIf(canBecomeAnother)("a port is known to be one's own, nobody's, or that of another person", async () => {
  const own = createServer().listen(0, "127.0.0.1");
  await once(own, "listening");
  const { port } = own.address() as AddressInfo;
  const look = () => ({ isOwn: isOwnServer(port), isTaken: isTakenByOthers(port) });
  expect(look()).toEqual({ isOwn: true, isTaken: false });
  own.close();
  await once(own, "close");
  // Somebody who has just answered there may be hiding.
  expect(look()).toEqual({ isOwn: false, isTaken: false });
  using _other = listenAsAnother(port);
  expect(look()).toEqual({ isOwn: false, isTaken: true });
});
