export interface Account {
  id: string;
  name: string;
  nickname: string | null;
  /** Nobody can create more sites here than this. */
  siteLimit: number;
}

export interface Site {
  id: string;
  name: string;
  account: { id: string };
  group_name: string | null;
}

export interface Install {
  id: string;
  name: string;
  account: { id: string };
  php_version: string;
  status: "active" | "pending";
  site: { id: string } | null;
  cname: string;
  stable_ips: string[];
  environment: string;
  primary_domain: string;
  is_multisite: boolean;
}

export const environments = ["production", "staging", "development"];

export function createInstall(install: Pick<Install, "account" | "environment" | "id" | "name" | "site">): Install {
  const domain = `${install.name}.veltrane.example`;
  return {
    ...install,
    php_version: "8.2",
    status: "active",
    cname: domain,
    stable_ips: ["192.0.2.7"],
    primary_domain: domain,
    is_multisite: false,
  };
}

/** By account. Each site has its first environments, in the order above. */
const siteNames: Record<string, Record<string, number>> = {
  bakery: { "Harbour Bakery": 3, "Rye Club": 1, "Oven School": 2, "Bread Map": 1, "Sourdough Diary": 1 },
  lantern: { "Paper Lantern": 3, "Night Market": 2, "Kite Week": 1, "Tea & Tales": 1 },
  mill: { "Old Mill": 2, "Mill Museum": 1, "River Walks": 1 },
};

/** Three accounts with a dozen sites, and an install from the time before there were sites. */
export function createHostedContent() {
  const accounts: Account[] = [
    { id: "bakery", name: "harbourbakery", nickname: "Harbour Bakery", siteLimit: 1000 },
    { id: "lantern", name: "paperlantern", nickname: null, siteLimit: 1000 },
    { id: "mill", name: "oldmill", nickname: "Old Mill", siteLimit: 3 },
  ];
  const sites: Site[] = [];
  const installs: Install[] = [];
  for (const [accountId, names] of Object.entries(siteNames)) {
    const account = { id: accountId };
    for (const [name, count] of Object.entries(names)) {
      const plainName = name.replace(/\W/g, "").toLowerCase();
      const site = { id: `site-${plainName}`, name, account, group_name: null };
      sites.push(site);
      for (const environment of environments.slice(0, count)) {
        const suffix = { staging: "stg", development: "dev" }[environment] ?? "";
        const installName = plainName.slice(0, 14 - suffix.length) + suffix;
        installs.push(
          createInstall({
            id: `install-${installName}`,
            name: installName,
            account,
            site: { id: site.id },
            environment,
          }),
        );
      }
    }
  }
  const account = { id: "mill" };
  installs.push(
    createInstall({ id: "install-flourblog", name: "flourblog", account, site: null, environment: "production" }),
  );
  return { accounts, sites, installs };
}
