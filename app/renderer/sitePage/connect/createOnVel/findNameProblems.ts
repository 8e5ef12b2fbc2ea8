import { CAPI_INSTALL_ERRORS, CAPI_SITE_ERRORS } from "../../../../shared/constants/hostingErrors.ts";
import { containsIllegalChars, exceedsMaxLength, startsWithNonLetter } from "../../../../shared/helpers/remoteNames.ts";

/** What is wrong with a name, by the codes of the hosting API. */
export type NameProblems = Readonly<Record<string, string>>;

const siteErrors = CAPI_SITE_ERRORS[400]!;
const installErrors = CAPI_INSTALL_ERRORS[400]!;

/** What can be told of a site's name without the platform. An empty name is only wrong once the user has left it. */
export function findSiteNameProblems(name: string, takenNames: readonly string[]): NameProblems {
  return pickProblems(siteErrors, { too_long: exceedsMaxLength(name, 40), taken: takenNames.includes(name) });
}

/** The same for the name of an environment. */
export function findInstallNameProblems(name: string, takenNames: readonly string[]): NameProblems {
  const startsWrong = startsWithNonLetter(name);
  return pickProblems(installErrors, {
    starts_with_non_letter: startsWrong,
    contains_non_alpha_numeric: !startsWrong && containsIllegalChars(name),
    too_long: exceedsMaxLength(name, 14),
    taken: takenNames.includes(name),
  });
}

function pickProblems(texts: Record<string, string>, problems: Record<string, boolean>): NameProblems {
  const codes = Object.keys(problems).filter((code) => problems[code]);
  return Object.fromEntries(codes.map((code) => [code, texts[code]!]));
}
