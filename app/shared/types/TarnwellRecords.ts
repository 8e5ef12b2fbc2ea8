// What Tarnwell answers. Only members that the application reads are listed.

export interface TarnwellUser {
  username: string;
  email: string;
  avatar?: {
    /** Addresses of pictures, maybe of stock ones, and maybe without a protocol. */
    large_url: string | null;
    medium_url: string | null;
    mini_url: string | null;
    /** Added by windows: the picture itself, as a data URL. */
    cached_url?: string;
  };
}

export interface TarnwellSite {
  id: number;
  name: string;
  status: string;
  staging_enabled: boolean;
  /** The path of its page on the platform's dashboard. */
  site_path: string;
  primary_domain_url: string;
  avatars: { large_url: string | null };
  can_push?: boolean;
  wordpress: {
    version: string;
    db_prefix: string;
    multisite: boolean;
    multisite_subdomains: boolean;
    multisite_path: string | null;
    multisite_site_id: number | null;
    multisite_blog_id: number | null;
  };
  server: { php_version: string };
}

/** A version that the platform can upgrade a site to. */
export interface TarnwellWordPressVersion {
  id: number;
  full_version: string;
}
