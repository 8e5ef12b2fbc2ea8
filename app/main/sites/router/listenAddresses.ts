import { hasIPv6 } from "../../../node/hasIPv6.ts";

export interface ListenAddresses {
  /** For HTTP and for HTTPS, as nginx writes them. */
  plain: string[];
  secure: string[];
  ports: [http: number, https: number];
}

/** Where the router listens: on the web's own ports, unless a test has moved it. */
export function getListenAddresses(): ListenAddresses {
  const moved = process.env.NODE_ENV !== "production" && process.env.ORVEL_ROUTER_PORTS;
  const [http, https] = moved ? moved.split(",").map(Number) : [80, 443];
  if (!http || !https) throw new Error("ORVEL_ROUTER_PORTS takes two numbers, for HTTP and for HTTPS.");
  // macOS lets an ordinary user have the web's ports only on all addresses at once.
  const hosts = moved ? ["127.0.0.1:", "[::1]:"] : ["", "[::]:"];
  const onAll = (port: number) => hosts.slice(0, hasIPv6() ? 2 : 1).map((host) => host + port);
  return { plain: onAll(http), secure: onAll(https), ports: [http, https] };
}
