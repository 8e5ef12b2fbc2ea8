import { generateKeyPairSync, randomBytes, sign } from "node:crypto";

export interface CertificatePair {
  /** Both as PEM. */
  certificate: string;
  key: string;
}

const dayMs = 24 * 60 * 60 * 1000;
/** Apple's systems refuse servers whose certificate is valid for more than 825 days. */
const validDays = 820;

/** What a certificate tells of its owner. */
const subject = [
  ["550406", "XX"], // country
  ["550408", "XX"], // state
  ["550407", "Fake Locality"],
  ["55040a", "Super Fake Company, Fake."], // organisation
  ["55040b", "Fake Organizational Unit"],
] as const;
const commonName = "550403";
const longestCommonName = 64;

const ecdsaWithSha256 = sequence(identifier("2a8648ce3d040302"));

/** Makes a key and a certificate that signs itself, for these host names. Takes about a millisecond. */
export function createCertificate(hostNames: [string, ...string[]]): CertificatePair {
  const { publicKey, privateKey } = generateKeyPairSync("ec", { namedCurve: "P-256" });
  const owner = encodeOwner(hostNames[0]);
  // Clocks may differ a little between this machine and its guests.
  const validFromMs = Date.now() - dayMs;
  const content = sequence(
    element(0xa0, integer(Buffer.of(2))), // version 3
    // The first bit would make the number negative, and a leading zero would be one digit too many.
    integer(Buffer.concat([Buffer.of(0x40), randomBytes(15)])),
    ecdsaWithSha256,
    owner,
    sequence(time(validFromMs), time(validFromMs + validDays * dayMs)),
    owner,
    publicKey.export({ type: "spki", format: "der" }),
    element(0xa3, encodeExtensions(hostNames)),
  );
  const signature = sign("sha256", content, privateKey);
  const certificate = sequence(content, ecdsaWithSha256, bits(signature));
  return {
    certificate: `-----BEGIN CERTIFICATE-----\n${certificate.toString("base64").replace(/.{1,64}/g, "$&\n")}-----END CERTIFICATE-----\n`,
    key: privateKey.export({ type: "pkcs8", format: "pem" }) as string,
  };
}

/** Browsers read the host names elsewhere, but people tell certificates apart by the common name. */
function encodeOwner(hostName: string): Buffer {
  const members = hostName.length > longestCommonName ? subject : [...subject, [commonName, hostName] as const];
  return sequence(
    ...members.map(([id, value]) => element(0x31, sequence(identifier(id), element(0x13, Buffer.from(value))))),
  );
}

function encodeExtensions(hostNames: string[]): Buffer {
  const critical = element(0x01, Buffer.of(0xff));
  const extension = (id: string, ...rest: Buffer[]) => sequence(identifier(id), ...rest);
  const value = (content: Buffer) => element(0x04, content);
  return sequence(
    // It can't sign others, so whoever trusts it trusts one site only.
    extension("551d13", critical, value(sequence())),
    extension("551d0f", critical, value(element(0x03, Buffer.of(7, 0x80)))), // signatures
    extension("551d25", value(sequence(identifier("2b06010505070301")))), // servers
    extension("551d11", value(sequence(...hostNames.map((hostName) => element(0x82, Buffer.from(hostName)))))),
  );
}

// The encoding: a tag, the length of the content and the content, which may be elements again.

function element(tag: number, ...contents: Buffer[]): Buffer {
  const content = Buffer.concat(contents);
  const { length } = content;
  const lengthBytes = length < 0x80 ? [length] : length < 0x100 ? [0x81, length] : [0x82, length >> 8, length & 0xff];
  return Buffer.concat([Buffer.of(tag, ...lengthBytes), content]);
}

function sequence(...contents: Buffer[]): Buffer {
  return element(0x30, ...contents);
}

function integer(value: Buffer): Buffer {
  return element(0x02, value);
}

function bits(value: Buffer): Buffer {
  return element(0x03, Buffer.of(0), value);
}

/** The dotted number of the standard, as it is encoded. */
function identifier(hex: string): Buffer {
  return element(0x06, Buffer.from(hex, "hex"));
}

function time(timeMs: number): Buffer {
  const digits = new Date(timeMs).toISOString().replace(/^..|\D|\d{3}Z$/g, "");
  return element(0x17, Buffer.from(`${digits}Z`));
}
