import { MultiSite } from "../../../shared/constants/siteRecords.ts";
import { gql } from "../../platform/graphql/gql.ts";
import type { Resolvers } from "../../platform/graphql/GraphQLService.ts";
import type { Job } from "../../platform/jobs/Job.ts";
import type { AddSiteRequest } from "../../../shared/types/AddSiteRequest.ts";

export const addSiteTypeDefs = gql`
  enum SiteEnvironment {
    preferred
    custom
  }

  input AddSiteInput {
    name: String!
    path: String!
    domain: String!
    multiSite: MultiSite
    phpVersion: String
    database: String
    environment: SiteEnvironment
    blueprint: String
    webServer: String
    wpAdminUsername: String!
    wpAdminPassword: String!
    wpAdminEmail: String!
    skipWPInstall: Boolean = false
    goToSite: Boolean! = false
    xdebugEnabled: Boolean = false
  }

  extend type Mutation {
    addSite(input: AddSiteInput!): Job
  }
`;

interface AddSiteInput {
  name: string;
  path: string;
  domain: string;
  multiSite?: string;
  phpVersion?: string;
  database?: string;
  environment?: string;
  blueprint?: string;
  webServer?: string;
  wpAdminUsername: string;
  wpAdminPassword: string;
  wpAdminEmail: string;
  skipWPInstall?: boolean;
  goToSite: boolean;
  xdebugEnabled?: boolean;
}

const multiSites: Partial<Record<string, MultiSite>> = { Subdir: MultiSite.Subdir, Subdomain: MultiSite.Subdomain };

export function createAddSiteResolvers(startJob: (request: AddSiteRequest) => Job): Resolvers {
  return {
    Mutation: {
      addSite: (_parent: unknown, { input }: { input: AddSiteInput }) => startJob(toRequest(input)),
    },
  };
}

function toRequest(input: AddSiteInput): AddSiteRequest {
  const { phpVersion, database, environment, blueprint, webServer, xdebugEnabled, goToSite } = input;
  return {
    newSiteInfo: {
      siteName: input.name,
      sitePath: input.path,
      siteDomain: input.domain,
      multiSite: multiSites[input.multiSite ?? ""] ?? MultiSite.No,
      phpVersion,
      database,
      environment,
      blueprint,
      webServer,
      xdebugEnabled,
    },
    wpCredentials: {
      adminUsername: input.wpAdminUsername,
      adminPassword: input.wpAdminPassword,
      adminEmail: input.wpAdminEmail,
    },
    goToSite,
    installWP: !input.skipWPInstall,
  };
}
