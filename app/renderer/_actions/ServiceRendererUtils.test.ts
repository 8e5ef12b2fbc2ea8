import { expect, test } from "vitest";
import { ServiceRendererUtils } from "./ServiceRendererUtils.ts";

const php = (binVersion: string, registered = false) => ({
  name: "php",
  label: "PHP",
  version: binVersion,
  binVersion,
  registered,
});
const nginx = (version: string) => ({ name: "nginx", label: "Nginx", version, binVersion: version.split("+")[0]! });

test("of nginx only the newest version is offered, before the others, which may have to be downloaded", () => {
  const services = {
    php: { "8.3.1": php("8.3.1"), "8.2.29": php("8.2.29", true) },
    nginx: { "1.9.0": nginx("1.9.0+9"), "1.26.1": nginx("1.26.1+2"), "1.10.0": nginx("1.10.0") },
  };
  const options = ServiceRendererUtils.mapServicesToOptions(services, true);
  expect(Object.entries(options)).toEqual([
    ["nginx-1.26.1", { label: "nginx 1.26.1", download: true, value: "nginx-1.26.1" }],
    ["php-8.3.1", { label: "PHP 8.3.1", download: true, value: "php-8.3.1" }],
    ["php-8.2.29", { label: "PHP 8.2.29", download: false, value: "php-8.2.29" }],
  ]);
  expect(Object.keys(ServiceRendererUtils.mapServicesToOptions(services))).toEqual(["1.26.1", "8.3.1", "8.2.29"]);
  expect(ServiceRendererUtils.mapServicesToOptions(undefined)).toEqual({});
});

test("the service of an add-on is offered under its own label", () => {
  const caddy = { name: "caddy", label: "Caddy", version: "2.8.4", binVersion: "2.8.4" };
  const options = ServiceRendererUtils.mapServicesToOptions({ caddy: { "2.8.4": caddy } }, true);
  expect(options["caddy-2.8.4"]?.label).toBe("Caddy 2.8.4");
});

test("versions of the same service are told apart, even where names are enough for the others", () => {
  const apache = (binVersion: string) => ({ name: "apache", version: binVersion, binVersion });
  const services = {
    apache: { "2.4.72": apache("2.4.72"), "2.4.43": apache("2.4.43") },
    nginx: { "1.26.1": nginx("1.26.1") },
  };
  const options = ServiceRendererUtils.mapServicesToOptions(services, true, false);
  expect(Object.values(options).map(({ label }) => label)).toEqual(["nginx", "Apache 2.4.72", "Apache 2.4.43"]);
});
