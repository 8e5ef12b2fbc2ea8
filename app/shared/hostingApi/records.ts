import { VelEnvironmentEnum } from "../constants/velEnvironments.ts";

/** The values that some fields can have. The platform may add others, which pass unchanged. */
export const enumerations = {
  CreateInstallRequestEnvironmentEnum: VelEnvironmentEnum,
  InstallationEnvironmentEnum: VelEnvironmentEnum,
  InstallationStatusEnum: { Active: "active", Pending: "pending" },
  PurgeCacheRequestTypeEnum: { Object: "object", Page: "page", Cdn: "cdn" },
  SiteInstallsInnerEnvironmentEnum: VelEnvironmentEnum,
  UpdateInstallRequestEnvironmentEnum: VelEnvironmentEnum,
} as const;

const listPage = <Member extends string>(member: Member) =>
  ({ previous: "unknown?", next: "unknown?", count: "number?", results: `${member}[]?` }) as const;

const failure = { message: "unknown", documentationUrl: "unknown?" } as const;

/**
 * All records that the hosting API sends and receives, with the types of their fields. A question mark means that the
 * field may be missing, and that null counts as missing when it is received. What is `readonly` is never sent.
 */
export const records = {
  User: { id: "string", firstName: "unknown?", lastName: "unknown?", email: "string", phoneNumber: "unknown?" },
  Account: { id: "string", name: "string", nickname: "readonly string | null" },
  Site: {
    id: "string",
    name: "string",
    account: "InstallationAccount",
    groupName: "unknown?",
    installs: "SiteInstallsInner[]?",
  },
  SiteInstallsInner: {
    id: "string?",
    name: "string?",
    environment: "SiteInstallsInnerEnvironmentEnum?",
    cname: "unknown?",
    phpVersion: "unknown?",
    isMultisite: "unknown?",
  },
  Installation: {
    id: "string",
    name: "string",
    account: "InstallationAccount",
    phpVersion: "string",
    status: "InstallationStatusEnum?",
    site: "InstallationSite?",
    cname: "unknown?",
    stableIps: "unknown?",
    environment: "InstallationEnvironmentEnum?",
    primaryDomain: "string?",
    isMultisite: "unknown?",
  },
  InstallationAccount: { id: "string?" },
  InstallationSite: { id: "string?" },
  SshKey: { comment: "unknown?", createdAt: "unknown?", fingerprint: "string?", uuid: "string?" },
  Backup: { id: "string?", status: "string?" },
  Domain: {
    name: "unknown",
    duplicate: "unknown",
    primary: "unknown",
    id: "unknown",
    redirectsTo: "DomainRedirectsToInner[]?",
  },
  DomainOrRedirect: {
    id: "unknown",
    name: "unknown",
    duplicate: "unknown",
    primary: "unknown",
    redirectsTo: "DomainRedirectsToInner?",
  },
  DomainRedirectsToInner: { id: "unknown?", name: "unknown?" },
  AccountUser: {
    userId: "unknown",
    accountId: "unknown",
    firstName: "unknown",
    lastName: "unknown",
    email: "unknown",
    phone: "unknown",
    inviteAccepted: "unknown",
    mfaEnabled: "unknown",
    roles: "unknown",
    lastOwner: "unknown?",
    installs: "AccountUserInstallsInner[] | null?",
  },
  AccountUserInstallsInner: { id: "unknown?", name: "unknown?" },
  CreateAccountUser201Response: { message: "unknown?", accountUser: "AccountUser?" },
  Status: { success: "unknown?", createdOn: "unknown?" },

  ListAccounts200Response: listPage("Account"),
  ListAccountUsers200Response: { results: "AccountUser[]?" },
  ListDomains200Response: listPage("Domain"),
  ListInstalls200Response: listPage("Installation"),
  ListSites200Response: listPage("Site"),
  ListSshKeys200Response: listPage("SshKey"),

  CreateSiteRequest: { name: "string", accountId: "string" },
  UpdateSiteRequest: { name: "unknown?" },
  CreateInstallRequest: {
    name: "string",
    accountId: "string",
    siteId: "string?",
    environment: "CreateInstallRequestEnvironmentEnum?",
  },
  UpdateInstallRequest: { siteId: "unknown?", environment: "UpdateInstallRequestEnvironmentEnum?" },
  CreateSshKeyRequest: { publicKey: "string" },
  PurgeCacheRequest: { type: "PurgeCacheRequestTypeEnum" },
  CreateBackupRequest: { description: "string", notificationEmails: "string[]" },
  CreateDomainRequest: { name: "unknown", primary: "unknown?", redirectTo: "unknown?" },
  UpdateDomainRequest: { primary: "unknown?", redirectTo: "unknown?" },
  CreateBulkDomainsRequest: { domains: "CreateBulkDomainsRequestDomainsInner[]" },
  CreateBulkDomainsRequestDomainsInner: { name: "unknown", redirectTo: "unknown?" },
  CreateAccountUserRequest: { user: "CreateAccountUserRequestUser" },
  CreateAccountUserRequestUser: {
    accountId: "unknown",
    firstName: "unknown",
    lastName: "unknown",
    email: "unknown",
    roles: "unknown",
    installIds: "unknown?",
  },
  UpdateAccountUserRequest: { roles: "unknown", installIds: "unknown?" },

  AuthenticationErrorResponse: failure,
  BadRequestErrorResponse: { ...failure, errors: "ResourceError[]?" },
  ForbiddenErrorResponse: failure,
  NotFoundErrorResponse: failure,
  InternalServerErrorResponse: { message: "unknown" },
  CheckStatus429Response: { message: "unknown" },
  PurgeCache429Response: { message: "unknown" },
  ResourceError: { resource: "unknown", field: "unknown", type: "unknown", code: "string", message: "unknown" },
} as const;

type Records = typeof records;
type Enumerations = typeof enumerations;
export type RecordName = keyof Records;

type FieldValue<Type> = Type extends `${infer Inner}?`
  ? FieldValue<Inner>
  : Type extends `readonly ${infer Inner}`
    ? FieldValue<Inner>
    : Type extends `${infer Inner} | null`
      ? FieldValue<Inner> | null
      : Type extends `${infer Item}[]`
        ? FieldValue<Item>[]
        : Type extends RecordName
          ? HostingRecord<Type>
          : Type extends keyof Enumerations
            ? Enumerations[Type][keyof Enumerations[Type]]
            : Type extends "string"
              ? string
              : Type extends "number"
                ? number
                : unknown;

type OptionalField<Fields> = {
  [Name in keyof Fields]: Fields[Name] extends `${string}?` ? Name : never;
}[keyof Fields];

/** A record in memory: `HostingRecord<"Site">`. */
export type HostingRecord<Name extends RecordName> = {
  [Field in Exclude<keyof Records[Name], OptionalField<Records[Name]>>]: FieldValue<Records[Name][Field]>;
} & {
  [Field in OptionalField<Records[Name]>]?: FieldValue<Records[Name][Field]>;
};
