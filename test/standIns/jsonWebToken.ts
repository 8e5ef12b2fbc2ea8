import { createHmac } from "node:crypto";

const encode = (value: unknown) => Buffer.from(JSON.stringify(value)).toString("base64url");
const sign = (content: string, secret: string) => createHmac("sha256", secret).update(content).digest("base64url");

/** Signed with HS256. */
export function createJsonWebToken(claims: object, secret: string): string {
  const content = `${encode({ alg: "HS256", typ: "JWT" })}.${encode(claims)}`;
  return `${content}.${sign(content, secret)}`;
}

/** Returns the claims, or nothing if the token has no right signature. */
export function readJsonWebToken(token: string, secret: string): Record<string, unknown> | undefined {
  const [header = "", claims = "", signature] = token.split(".");
  if (signature !== sign(`${header}.${claims}`, secret)) return undefined;
  return JSON.parse(Buffer.from(claims, "base64url").toString()) as Record<string, unknown>;
}
