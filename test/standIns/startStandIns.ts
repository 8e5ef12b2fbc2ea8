import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type EndpointName, endpoints } from "../../app/shared/constants/endpoints.ts";
import { createCertificate } from "../../app/main/sites/certificates/createCertificate.ts";
import { AddonsCatalogue } from "./AddonsCatalogue.ts";
import { Dropbox } from "./Dropbox.ts";
import { GoogleDrive } from "./GoogleDrive.ts";
import { Hosting } from "./hosting/Hosting.ts";
import { Hub, linkHosts } from "./Hub.ts";
import { Identity } from "./Identity.ts";
import { OlderHosting } from "./olderHosting/OlderHosting.ts";
import { Releases } from "./Releases.ts";
import { ServicePackages } from "./ServicePackages.ts";
import type { StandIn } from "./StandIn.ts";
import { SupportFeeds } from "./SupportFeeds.ts";
import { TransferExclusions } from "./TransferExclusions.ts";
import { unreachableEndpoints } from "./unreachableEndpoints.ts";

function createStandIns() {
  const identity = new Identity();
  return {
    addonsCatalogue: new AddonsCatalogue(),
    dropbox: new Dropbox(),
    googleDrive: new GoogleDrive(),
    hosting: new Hosting(identity),
    hub: new Hub(),
    identity,
    olderHosting: new OlderHosting(),
    releases: new Releases(),
    servicePackages: new ServicePackages(),
    supportFeeds: new SupportFeeds(),
    transferExclusions: new TransferExclusions(),
  } satisfies Record<string, StandIn>;
}

type StandIns = ReturnType<typeof createStandIns>;

type StandInName = keyof StandIns;

export type Outside<Name extends StandInName> = Pick<StandIns, Name> &
  AsyncDisposable & {
    /** An application that is started with this uses these stand-ins, and reaches no other outside service. */
    environment: Record<string, string>;
    /** The addresses that they replace, for tests that run parts of the application themselves. */
    endpoints: Partial<Record<EndpointName, string>>;
  };

/** Starts the stand-ins with these names. */
export async function startStandIns<Name extends StandInName>(...names: Name[]): Promise<Outside<Name>> {
  const standIns = createStandIns();
  const chosen = Object.fromEntries(names.map((name) => [name, standIns[name]])) as Pick<StandIns, Name>;
  const certificate = createCertificate(["localhost", ...linkHosts]);
  // If one of them can't start, the others end.
  await using started = new AsyncDisposableStack();
  const folder = await mkdtemp(join(tmpdir(), "orvel-outside-"));
  started.defer(() => rm(folder, { recursive: true }));

  const addresses: Partial<Record<EndpointName, string>> = {};
  const environment: Record<string, string> = {
    ORVEL_ENDPOINTS: join(folder, "endpoints.json"),
    NODE_EXTRA_CA_CERTS: join(folder, "certificate.pem"),
  };
  for (const name of names) {
    const standIn: StandIn = started.use(standIns[name]);
    await mkdir(join(folder, name));
    await standIn.start(join(folder, name), certificate);
    Object.assign(environment, standIn.environment);
    for (const [server, address] of Object.entries(standIn.addresses)) {
      if (Object.hasOwn(endpoints, server)) addresses[server as EndpointName] = address;
    }
  }
  await writeFile(environment.ORVEL_ENDPOINTS!, JSON.stringify({ ...unreachableEndpoints, ...addresses }));
  await writeFile(environment.NODE_EXTRA_CA_CERTS!, certificate.certificate);
  const running = started.move();
  return { ...chosen, environment, endpoints: addresses, [Symbol.asyncDispose]: () => running.disposeAsync() };
}
