import { companyIdentityOf } from "#common/projects/company-identity.ts";
import { getTaskAtWork } from "#conversation/limits/task-facts.ts";
import type { SitePlaybook } from "./playbook-types.ts";

/** The owner's company that the task at work is for; "" for none. */
export function companyAtWork(): string {
  const project = getTaskAtWork()?.project;
  return project ? companyIdentityOf(project).companyDisplayName : "";
}

/** For which other company a way was learned; "" for none. Its addresses may lead into that one's account. */
export function otherCompanyOf({ learnedFor = "" }: Pick<SitePlaybook, "learnedFor">): string {
  return learnedFor === companyAtWork() ? "" : learnedFor;
}
