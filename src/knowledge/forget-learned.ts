import { emptyHiveOutbox } from "./hive/hive-outbox.ts";
import { forgetApiRecipes } from "./playbooks/api-recipes.ts";
import { forgetParameterizedSkills } from "./playbooks/parameterized-skills.ts";
import { forgetRepairs } from "./playbooks/playbook-healing.ts";
import { forgetSitePlaybooks } from "./playbooks/playbook-store.ts";
import { forgetRouteCandidates } from "./playbooks/route-candidates.ts";
import { forgetDomainRules } from "./skills/domain-rule-store.ts";
import { forgetCleanRuns } from "./skills/learning/clean-runs.ts";
import { dropLearnedSkillPacks } from "./skills/skill-packs.ts";

/** All that the studio knows of websites by the owner's rules and by its own work on them. */
export function forgetWebsites(): void {
  forgetSitePlaybooks();
  forgetRouteCandidates();
  forgetParameterizedSkills();
  forgetApiRecipes();
  forgetRepairs();
  forgetCleanRuns();
  dropLearnedSkillPacks();
  forgetDomainRules(() => true);
  emptyHiveOutbox();
}
