/** The records of sites as the API gives them, by their path. */
export function createHostedSites() {
  return new Map([
    ["sites/12", createSite(12, "Candle Works")],
    ["staging_sites/stg_12", createSite(12, "Candle Works", "staging.")],
    ["sites/15", createSite(15, "Letter Press")],
    ["sites/18", createSite(18, "Print Archive", "", { can_push: false })],
  ]);
}

function createSite(id: number, name: string, subdomain = "", more: { can_push?: boolean } = {}) {
  const domain = `${name.replace(" ", "").toLowerCase()}.tarnwell.example`;
  return {
    id,
    name,
    status: "active",
    staging_enabled: id === 12,
    site_path: `/dashboard/sites/${id}`,
    primary_domain_url: subdomain + domain,
    avatars: { large_url: null },
    wordpress: {
      version: "6.1.1",
      db_prefix: "wp_",
      multisite: false,
      multisite_subdomains: false,
      multisite_path: null,
      multisite_site_id: null,
      multisite_blog_id: null,
    },
    server: { php_version: "8.2" },
    ...more,
  };
}
