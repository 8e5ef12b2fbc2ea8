import type { DocumentNode, OperationVariables, TypedDocumentNode } from "@apollo/client";
import type { SiteGroup as SiteGroupRecord } from "../../main/sites/registry/organization/SiteGroupsData.ts";
import type { SiteStatus } from "../../shared/constants/siteStatuses.ts";

/** Answers from the server always contain `__typename`. Only answers that the window creates itself have to set it. */
type Members<Type, Name extends string, Chosen extends keyof Type> = Pick<Type, Chosen> & { __typename?: Name };

interface SiteRecord {
  id: string;
  name: string;
  domain: string;
  path: string;
  status: SiteStatus;
  /** Milliseconds since 1970; null when the site was never started. */
  siteLastStartedTimestamp: number | null;
  xdebugEnabled: boolean | null;
  oneClickAdminID: number | null;
  oneClickAdminDisplayName: string | null;
}

export type Site<Chosen extends keyof SiteRecord> = Members<SiteRecord, "Site", Chosen>;
export type ListedSite = Site<"id" | "name" | "domain" | "status" | "siteLastStartedTimestamp" | "path">;
export type SiteGroup<Chosen extends keyof SiteGroupRecord = keyof SiteGroupRecord> = Members<
  SiteGroupRecord,
  "SiteGroup",
  Chosen
>;

/** Adds the types of a document's answer and variables, which the compiler can't read from its text. */
export function typed<Answer, Variables extends OperationVariables = Record<string, never>>(
  document: DocumentNode,
): TypedDocumentNode<Answer, Variables> {
  return document;
}
