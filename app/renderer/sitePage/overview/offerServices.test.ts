import { expect, test } from "vitest";
import { getPreferredVersions } from "../../../shared/constants/preferredVersions.ts";
import { offerServices } from "./offerServices.ts";

const service = (name: string, binVersion: string, registered = true) => ({
  name,
  version: binVersion,
  binVersion,
  registered,
});
const nginx = { nginx: { "1.26.1": service("nginx", "1.26.1"), "1.22.1": service("nginx", "1.22.1") } };
const preferred = `nginx-${getPreferredVersions().nginx.binVersion}`;

test.each([
  ["nginx-1.26.1", nginx, false, ["nginx"], undefined],
  ["nginx-1.22.1", nginx, false, ["nginx 1.22.1", "nginx 1.26.1"], undefined],
  ["nginx-1.22.1", nginx, true, ["nginx 1.22.1", "nginx 1.26.1"], undefined],
  ["nginx-1.22.1", undefined, true, ["nginx"], undefined],
  ["apache-2.4.43", nginx, false, ["Apache", "nginx"], undefined],
  ["apache-2.4.43", nginx, true, ["Apache", "nginx"], preferred],
  ["apache-2.4.43", { apache: { "2.4.43": service("apache", "2.4.43", false) } }, false, ["Apache"], "apache-2.4.43"],
] as const)("a site with %s, offline: %s", (used, services, offline, labels, proposed) => {
  const [name, version] = used.split("-") as [string, string];
  const offer = offerServices({
    role: "http",
    current: { name, version },
    services,
    showsName: true,
    showsVersion: false,
    offline,
  });
  expect(Object.values(offer.options).map(({ label }) => label)).toEqual(labels);
  expect(offer.proposed).toBe(proposed);
});
