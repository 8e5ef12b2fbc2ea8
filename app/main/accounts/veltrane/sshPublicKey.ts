import { createHash, type KeyObject } from "node:crypto";

const keyType = "ssh-rsa";

/** Returns an RSA key in the form that SSH sends over the line. */
export function encodePublicKey(key: KeyObject): Buffer {
  const { e = "", n = "" } = key.export({ format: "jwk" });
  return Buffer.concat([Buffer.from(keyType), toInteger(e), toInteger(n)].map(withLength));
}

/** Returns the MD5 fingerprint of an OpenSSH public-key line, in the form in which the hosting platform lists keys. */
export function getFingerprint(line: string): string {
  const [, content = ""] = /^ssh-rsa ([\w+/]+=*)(\s|$)/.exec(line) ?? [];
  const key = Buffer.from(content, "base64");
  if (!key.subarray(4).toString("latin1").startsWith(keyType)) throw new Error("The SSH public key is not valid.");
  return createHash("md5").update(key).digest("hex").match(/../g)!.join(":");
}

/** A number whose first bit is set would be negative. */
function toInteger(base64url: string): Buffer {
  const bytes = Buffer.from(base64url, "base64url");
  return bytes[0]! & 0x80 ? Buffer.concat([Buffer.alloc(1), bytes]) : bytes;
}

function withLength(content: Buffer): Buffer {
  const length = Buffer.alloc(4);
  length.writeUInt32BE(content.length);
  return Buffer.concat([length, content]);
}
