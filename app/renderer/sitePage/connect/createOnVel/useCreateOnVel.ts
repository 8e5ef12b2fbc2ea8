import { CAPI_INSTALL_ERRORS, CAPI_SITE_ERRORS } from "../../../../shared/constants/hostingErrors.ts";
import { useRootStores } from "../../../_stores/useRootStores.ts";
import type { VelStore } from "../../../_stores/VelStore.ts";
import type { NameProblems } from "./findNameProblems.ts";
import { parseCapiErrors } from "./parseCapiErrors.ts";
import type { InputErrorProps } from "./useInputError.ts";

type NewSite = Parameters<VelStore["createSiteAndInstall"]>[0];

/** Creates a site with one environment on Veltrane. The fields show why if that fails. */
export function useCreateOnVel({ handleInputError }: Pick<InputErrorProps, "handleInputError">) {
  const { $vel } = useRootStores().$root;
  const createSiteAndInstall = async (request: NewSite) => {
    const { newRemoteSite, newRemoteInstall } = await $vel.createSiteAndInstall(request);
    handleInputError({
      siteNameInput: describeProblems(CAPI_SITE_ERRORS, newRemoteSite),
      installNameInput: describeProblems(CAPI_INSTALL_ERRORS, newRemoteInstall),
    });
    const isDone = "id" in newRemoteSite && newRemoteInstall && "id" in newRemoteInstall;
    return isDone ? { newSite: newRemoteSite, newInstall: newRemoteInstall } : undefined;
  };
  return { createSiteAndInstall };
}

/** Whatever has no id could not be created, or what was created could not be removed again. */
function describeProblems(table: typeof CAPI_SITE_ERRORS, result: object | undefined): NameProblems {
  if (!result || "id" in result) return {};
  const { error } = result as { error?: { status: number; response: unknown } };
  return parseCapiErrors(table, error?.status ?? 0, (error?.response as { errors?: unknown } | null)?.errors);
}
