import { resolveCompanyWorkspaceIdentity } from "#common/projects/company-identity.ts";
import { plainName } from "#common/text/plainly.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { legalFormOf, withoutFrame } from "#projects/hub/routing/project-aliases.ts";
import type { ProjectIdentityLock } from "../core/contract.ts";

/** The owner's company that a name stands for: "Teashop", "Tea Shop GmbH" and "Müller und Söhne" are no new ones. Any other name stays as it is. */
export function companyCalled(name: string, { companyName, otherCompanyNames }: Pick<ProjectIdentityLock, "companyName" | "otherCompanyNames">): string {
  const written = name.trim();
  const form = legalFormOf(written);
  // "Oak LLC" is another company than "Oak GmbH".
  const known = [companyName, ...otherCompanyNames].filter((company) => !form || ["", form].includes(legalFormOf(company)));
  const isKnownAs = (signOf: (company: string) => string) => known.find((company) => signOf(company) !== "" && signOf(company) === signOf(written));
  const own = isKnownAs((company) => resolveCompanyWorkspaceIdentity({ companyName: company }).companyEntityId);
  return written && !own ? (isKnownAs(lettersOf) ?? written) : written;
}

function lettersOf(company: string): string {
  return wordsIn(plainName(withoutFrame(company))).filter((word) => !/^(?:and|e|et|und|y)$/.test(word)).join("");
}
