import { createHmac } from "node:crypto";

/** What Tarnwell's sign-in hands over. */
export interface TarnwellCredentials {
  authKey: string;
  /** Signs the tokens. It is never sent. */
  secret: string;
  clientId: string;
}

const lifetimeMs = 60_000;

/** Returns a JSON Web Token for one request, signed with HS256. */
export function createRequestToken({ authKey, secret, clientId }: TarnwellCredentials): string {
  const now = Date.now();
  // Against the standard, the platform expects the end in milliseconds.
  const claims = { key: authKey, exp: now + lifetimeMs, client_id: clientId, iat: Math.floor(now / 1000) };
  const content = [{ alg: "HS256", typ: "JWT" }, claims]
    .map((part) => Buffer.from(JSON.stringify(part)).toString("base64url"))
    .join(".");
  return `${content}.${createHmac("sha256", secret).update(content).digest("base64url")}`;
}
