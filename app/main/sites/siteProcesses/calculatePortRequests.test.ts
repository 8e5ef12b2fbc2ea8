import { expect, test } from "vitest";
import { calculatePortRequests } from "./calculatePortRequests.ts";

const nginx = { serviceName: "nginx", requiredPorts: { HTTP: 1 }, ports: { HTTP: [10_000] } };
const mailpit = {
  serviceName: "mailpit",
  requiredPorts: { WEB: 1, SMTP: 1 },
  ports: { WEB: [10_001], SMTP: [10_002] },
};
const custom = { serviceName: "custom", requiredPorts: {}, ports: null };

test.each([
  ["all have their ports", [nginx, mailpit, custom], {}],
  ["a service has no ports", [nginx, { ...mailpit, ports: null }, custom], { mailpit: { WEB: 1, SMTP: 1 } }],
  ["a pool is empty", [nginx, { ...mailpit, ports: { WEB: [10_001], SMTP: [] } }], { mailpit: { WEB: 1, SMTP: 1 } }],
  [
    "two share a port",
    [{ ...nginx, ports: { HTTP: [10_002] } }, mailpit, custom],
    { nginx: { HTTP: 1 }, mailpit: { WEB: 1, SMTP: 1 } },
  ],
])("when %s", (_case, services, expected) => {
  expect(calculatePortRequests(services)).toEqual(expected);
});
