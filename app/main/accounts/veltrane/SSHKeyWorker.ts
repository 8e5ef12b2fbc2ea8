import { generateKeyPairSync } from "node:crypto";
import { startWorker } from "../../platform/workers/startWorker.ts";
import type { SSHKeyPair } from "./SSHKeyService.ts";
import { encodePublicKey } from "./sshPublicKey.ts";

startWorker("SSHKeyWorker", ({ comment }: { comment: string }): SSHKeyPair => {
  const { publicKey, privateKey } = generateKeyPairSync("rsa", { modulusLength: 2048 });
  return {
    publicKey: `ssh-rsa ${encodePublicKey(publicKey).toString("base64")} ${comment}`,
    privateKey: privateKey.export({ type: "pkcs1", format: "pem" }).toString(),
  };
});
