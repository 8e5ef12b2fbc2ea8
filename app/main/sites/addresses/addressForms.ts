export type Protocol = "http" | "https";

/** One way to write the address of a host. */
export interface AddressForm {
  start: string;
  prefix: "" | "www.";
}

const starts = ["http://", "https://"];

function addPrefixes(start: string): AddressForm[] {
  return [
    { start, prefix: "" },
    { start, prefix: "www." },
  ];
}

export const plainForms = starts.flatMap(addPrefixes);

/** The texts that page builders keep as JSON have a backslash before each slash. */
export const addressForms = [
  ...plainForms,
  ...starts.map((start) => start.replaceAll("/", "\\/")).flatMap(addPrefixes),
];

export interface Move {
  oldHost: string;
  newHost: string;
  /** Without it each address keeps its own. */
  desiredProtocol: Protocol | undefined;
}

/** Gives the old and the new address in this form. A host that has the prefix already does not get it twice. */
export function formatAddresses({ start, prefix }: AddressForm, move: Move): [oldAddress: string, newAddress: string] {
  const newStart = start.replace(/^https?/, move.desiredProtocol ?? "$&");
  const slash = start.includes("\\") ? "\\/" : "/";
  const [oldRest, newRest] = [move.oldHost, move.newHost].map(
    (host) => prefix + withoutStart(host, prefix).replaceAll("/", slash),
  );
  return [start + oldRest, newStart + newRest];
}

/** Finds an address, but not a longer one that only begins with it. PHP understands it too. */
export function createPattern(address: string): string {
  return `${address.replace(/[^a-z0-9]/gi, "\\$&")}(?!\\.?[a-zA-Z0-9-])`;
}

/** Does with one address what a search does with those in a longer text. */
export function replaceAddress(address: string, move: Move): string {
  for (const form of plainForms) {
    const [oldAddress, newAddress] = formatAddresses(form, move);
    const moved = address.replace(new RegExp(`^${createPattern(oldAddress)}`), newAddress);
    if (moved !== address) return moved;
  }
  return address;
}

export function withoutStart(text: string, start: string): string {
  return text.startsWith(start) ? text.slice(start.length) : text;
}
