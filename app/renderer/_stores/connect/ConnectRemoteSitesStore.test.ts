/*
 * Checks how the sites of several accounts are loaded, merged, sorted and asked for again. The
 * users store and the sites store are real, while a fake adapter answers for both platforms, so
 * the whole path from request to sorted list is run.
 */
import { expect, test } from "vitest";
import { HostId } from "../../../shared/constants/siteRecords.ts";
import type { RemoteSite } from "./ConnectHostAdapterRemoteSiteBase.ts";
import { ConnectRemoteSitesStore } from "./ConnectRemoteSitesStore.ts";
import type { ConnectStore } from "./ConnectStore.ts";
import { ConnectUsersStore } from "./ConnectUsersStore.ts";

const { TARNWELL, VEL } = HostId;
/**
 * The name serves as the id too, so two sites of the same name count as one site read twice.
 */
const describeSite = (remoteSiteName: string, pull: string[] = []) =>
  ({ id: remoteSiteName, remoteSiteName, incompats: { pull: new Set(pull) } }) as unknown as RemoteSite;

function createStores() {
  // Looked up at the time of each request, so a test can change a platform's answer between two
  // attempts.
  const answers: Record<string, () => Promise<RemoteSite[]>> = {};
  const asked: string[] = [];
  const getHostAdapter = (hostId: HostId) => ({
    requestRemoteSites: () => {
      asked.push(hostId);
      return answers[hostId]!();
    },
  });
  const $users = new ConnectUsersStore({ $hostAdapters: { getHostAdapter } } as unknown as ConnectStore);
  $users.registerConnectionForHostUser({ hostId: VEL, userId: "7" });
  $users.registerConnectionForHostUser({ hostId: TARNWELL, userId: "ann" });
  return { answers, asked, $users, $remoteSites: new ConnectRemoteSitesStore($users) };
}

test("sites of all accounts are listed by name, and only an account that has failed is asked again", async () => {
  const { answers, asked, $remoteSites } = createStores();
  const names = () => $remoteSites.remoteSitesFilteredCompatible.map(({ remoteSiteName }) => remoteSiteName);
  answers[VEL] = async () => [describeSite("beta"), describeSite("Network", ["multisite"])];
  answers[TARNWELL] = () => Promise.reject(new Error("HTTP 503"));
  const loaded = $remoteSites.requestSitesForAllConnections();
  // The loading flag is set before the first await, so it can be seen without waiting.
  expect($remoteSites.isLoading).toBe(true);
  await expect(loaded).rejects.toThrow("HTTP 503");
  // The failure of one account doesn't cost the other its sites: "beta" is listed although the
  // joint promise was rejected.
  expect([$remoteSites.isLoading, names()]).toEqual([false, ["beta"]]);
  expect($remoteSites.remoteSitesFilteredIncompatible.map(({ id }) => id)).toEqual(["Network"]);
  const listFailures = () => Array.from($remoteSites.failuresForRequests, ({ user }) => user.hostId);
  expect(listFailures()).toEqual([TARNWELL]);

  // A retry that fails puts the account back into the set, or the next retry would ask nobody.
  await expect($remoteSites.retryRequestSitesForConnectionFailures()).rejects.toThrow("HTTP 503");
  expect(listFailures()).toEqual([TARNWELL]);
  answers[TARNWELL] = async () => [describeSite("Alpha")];
  await $remoteSites.retryRequestSitesForConnectionFailures();
  expect([listFailures(), names()]).toEqual([[], ["Alpha", "beta"]]);
  // Veltrane was asked once, Tarnwell once at first and once in each of the two retries.
  expect(asked).toEqual([VEL, TARNWELL, TARNWELL, TARNWELL]);
});

test("a site that is read again takes its old place, and a user who comes again keeps the list", () => {
  const { $users } = createStores();
  const user = { hostId: VEL, userId: "7" };
  const connection = $users.getConnectionForHostUser(user)!;
  const [first, second, news] = [describeSite("a"), describeSite("b"), describeSite("a")];
  connection.updateSites([first, second]);
  // The new "a" replaces the first one in its place, "b" stays because not everything is replaced,
  // and "c" goes to the end.
  connection.updateSites([news, describeSite("c")], false);
  // A copy of the user is passed on purpose: users are matched by host and user id, not by object.
  $users.registerConnectionForHostUser({ ...user });
  expect($users.getConnectionForHostUser(user)!._remoteSites.map(({ id }) => id)).toEqual(["a", "b", "c"]);
  expect(connection._remoteSites[0]).toBe(news);
});
