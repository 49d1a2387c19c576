import { z } from "zod";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { emptyHiveOutbox } from "./hive/hive-outbox.ts";
import { forgetApiRecipes } from "./playbooks/api-recipes.ts";
import { forgetParameterizedSkills } from "./playbooks/parameterized-skills.ts";
import { forgetRepairs } from "./playbooks/playbook-healing.ts";
import { forgetSitePlaybooks } from "./playbooks/playbook-store.ts";
import { forgetRouteCandidates } from "./playbooks/route-candidates.ts";
import { forgetDomainRules } from "./skills/domain-rule-store.ts";
import { forgetCleanRuns } from "./skills/learning/clean-runs.ts";
import { dropLearnedSkillPacks } from "./skills/skill-packs.ts";

const timeSchema = z.object({ at: z.number() });
const never = { at: 0 };
/** When the owner has last had all of it forgotten, in whichever of his browsers, and the last time of which this one has heard. */
const wanted = storedRecord({ key: "daravor_learned_forgotten_v1", schema: timeSchema, initial: never });
const heard = storedRecord({ key: "daravor_learned_forgotten_here_v1", schema: timeSchema, initial: never });

/** All that the studio knows of websites by the owner's rules and by its own work on them. */
export function forgetWebsites(): void {
  wanted.update(() => ({ at: Date.now() }));
  // They are the same in all browsers: he may have new ones by the time that another one opens.
  forgetDomainRules(() => true);
  forgetLearnedHere();
}

/** Each browser learns its ways by itself, and forgets them when the owner has said so in another one. Gives back what ends that. */
export function followForgetting(): () => void {
  const follow = () => {
    if (wanted.getState().at !== heard.getState().at) forgetLearnedHere();
  };
  follow();
  return wanted.subscribe(follow);
}

function forgetLearnedHere(): void {
  heard.update(() => ({ at: wanted.getState().at }));
  forgetSitePlaybooks();
  forgetRouteCandidates();
  forgetParameterizedSkills();
  forgetApiRecipes();
  forgetRepairs();
  forgetCleanRuns();
  dropLearnedSkillPacks();
  emptyHiveOutbox();
}
