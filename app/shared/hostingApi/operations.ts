import type { HostingRecord, RecordName } from "./records.ts";

/** What the API expects of an operation, and what it answers. */
export interface Operation {
  /** The method and the path. Its names in braces become parameters: `{site_id}` is `siteId`. */
  request: string;
  query?: readonly QueryParameter[];
  body?: RecordName;
  /** Without it, the body of the answer is not read. */
  answer?: RecordName;
  /** How callers prove who they are. With both, the token is preferred. */
  basic?: true;
  bearer?: true;
}

type QueryParameter = "limit" | "offset" | "accountId";

const page = ["limit", "offset"] as const;
const pageOfAccount = [...page, "accountId"] as const;

const domainCheck = {
  request: "POST /installs/{install_id}/domains/{domain_id}/check_status",
  answer: "Domain",
  bearer: true,
} as const;

/** All operations of the hosting API, by the classes that offer them. */
export const operations = {
  AccountApi: {
    getAccount: { request: "GET /accounts/{account_id}", answer: "Account", basic: true },
    listAccounts: { request: "GET /accounts", query: page, answer: "ListAccounts200Response", bearer: true },
  },
  AccountUserApi: {
    createAccountUser: {
      request: "POST /accounts/{account_id}/account_users",
      body: "CreateAccountUserRequest",
      answer: "CreateAccountUser201Response",
      bearer: true,
    },
    deleteAccountUser: { request: "DELETE /accounts/{account_id}/account_users/{user_id}", basic: true },
    getAccountUser: {
      request: "GET /accounts/{account_id}/account_users/{user_id}",
      answer: "AccountUser",
      basic: true,
    },
    listAccountUsers: {
      request: "GET /accounts/{account_id}/account_users",
      answer: "ListAccountUsers200Response",
      basic: true,
    },
    updateAccountUser: {
      request: "PATCH /accounts/{account_id}/account_users/{user_id}",
      body: "UpdateAccountUserRequest",
      answer: "CreateAccountUser201Response",
      basic: true,
    },
  },
  BackupApi: {
    createBackup: {
      request: "POST /installs/{install_id}/backups",
      body: "CreateBackupRequest",
      answer: "Backup",
      bearer: true,
    },
    showBackup: { request: "GET /installs/{install_id}/backups/{backup_id}", answer: "Backup", basic: true },
  },
  CacheApi: {
    purgeCache: { request: "POST /installs/{install_id}/purge_cache", body: "PurgeCacheRequest", bearer: true },
  },
  CdnApi: { checkStatus: domainCheck },
  DomainApi: {
    checkStatus: domainCheck,
    createBulkDomains: {
      request: "POST /installs/{install_id}/domains/bulk",
      body: "CreateBulkDomainsRequest",
      answer: "DomainOrRedirect",
      basic: true,
    },
    createDomain: {
      request: "POST /installs/{install_id}/domains",
      body: "CreateDomainRequest",
      answer: "Domain",
      basic: true,
    },
    deleteDomain: { request: "DELETE /installs/{install_id}/domains/{domain_id}", basic: true },
    getDomain: { request: "GET /installs/{install_id}/domains/{domain_id}", answer: "Domain", basic: true },
    listDomains: {
      request: "GET /installs/{install_id}/domains",
      query: page,
      answer: "ListDomains200Response",
      basic: true,
    },
    updateDomain: {
      request: "PATCH /installs/{install_id}/domains/{domain_id}",
      body: "UpdateDomainRequest",
      answer: "Domain",
      basic: true,
    },
  },
  InstallApi: {
    createInstall: { request: "POST /installs", body: "CreateInstallRequest", answer: "Installation", bearer: true },
    deleteInstall: { request: "DELETE /installs/{install_id}", bearer: true },
    getInstall: { request: "GET /installs/{install_id}", answer: "Installation", bearer: true },
    listInstalls: { request: "GET /installs", query: pageOfAccount, answer: "ListInstalls200Response", bearer: true },
    updateInstall: {
      request: "PATCH /installs/{install_id}",
      body: "UpdateInstallRequest",
      answer: "Installation",
      bearer: true,
    },
  },
  SiteApi: {
    createSite: { request: "POST /sites", body: "CreateSiteRequest", answer: "Site", bearer: true },
    deleteSite: { request: "DELETE /sites/{site_id}", bearer: true },
    getSite: { request: "GET /sites/{site_id}", answer: "Site", bearer: true },
    listSites: { request: "GET /sites", query: pageOfAccount, answer: "ListSites200Response", bearer: true },
    updateSite: { request: "PATCH /sites/{site_id}", body: "UpdateSiteRequest", answer: "Site", bearer: true },
  },
  SshKeyApi: {
    createSshKey: { request: "POST /ssh_keys", body: "CreateSshKeyRequest", answer: "SshKey", bearer: true },
    deleteSshKey: { request: "DELETE /ssh_keys/{ssh_key_id}", basic: true, bearer: true },
    listSshKeys: {
      request: "GET /ssh_keys",
      query: page,
      answer: "ListSshKeys200Response",
      basic: true,
      bearer: true,
    },
  },
  StatusApi: { status: { request: "GET /status", answer: "Status" } },
  SwaggerApi: { swagger: { request: "GET /swagger" } },
  UserApi: { getCurrentUser: { request: "GET /user", answer: "User", bearer: true } },
} as const satisfies Record<string, Record<string, Operation>>;

type CamelCase<Name extends string> = Name extends `${infer Word}_${infer Rest}`
  ? `${Word}${Capitalize<CamelCase<Rest>>}`
  : Name;

type PathParameter<Path> = Path extends `${string}{${infer Name}}${infer Rest}`
  ? CamelCase<Name> | PathParameter<Rest>
  : never;

/** What a caller of the operation has to tell. */
export type OperationParameters<Description extends Operation> = {
  [Name in PathParameter<Description["request"]>]: string;
} & (Description extends { body: infer Body extends RecordName } ? { body: HostingRecord<Body> } : unknown) &
  (Description extends { query: readonly (infer Name)[] }
    ? { [Key in Name & QueryParameter]?: Key extends "accountId" ? string : number }
    : unknown) & {
    /** The whole header. It counts if the configuration has no credentials of the kind that the operation takes. */
    authorization?: string;
  };

export type OperationAnswer<Description extends Operation> = Description extends {
  answer: infer Answer extends RecordName;
}
  ? HostingRecord<Answer>
  : void;
