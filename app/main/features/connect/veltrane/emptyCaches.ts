import type { HostingRecord } from "../../../../shared/hostingApi/records.ts";
import type { AccountsFloor } from "../../../accounts/AccountsFloor.ts";

const cacheNames: [HostingRecord<"PurgeCacheRequest">["type"], string][] = [
  ["cdn", "CDN"],
  ["object", "object"],
  ["page", "page"],
];

/** Those of an environment. Gives the names of those that could not be emptied, in the order of their failures. */
export async function emptyCaches(
  capi: Pick<AccountsFloor["capi"], "purgeCache">,
  installId: string,
): Promise<string[]> {
  const failed: string[] = [];
  const empty = ([type, name]: (typeof cacheNames)[number]) =>
    capi.purgeCache(installId, type).catch(() => void failed.push(name));
  await Promise.all(cacheNames.map(empty));
  return failed;
}
