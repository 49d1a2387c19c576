import { auditSteps } from "../audit/audit-steps.ts";
import { botSteps } from "../bots/bot-steps.ts";
import { bridgeSteps } from "../bridge/bridge-steps.ts";
import { visitorSteps } from "../fleet/visitors/visitor-steps.ts";
import { guardSteps } from "../guard/guard-steps.ts";
import { ideaSteps } from "../ideas/idea-steps.ts";
import { planSteps } from "../plans/plan-steps.ts";
import { projectSteps } from "../projects/project-steps.ts";
import { ownersStoreSteps } from "../windows/owners-store-steps.ts";
import { chatSteps } from "./chat-steps.ts";
import { pageStoreSteps } from "./page-store-steps.ts";
import { recallSteps } from "./recall-steps.ts";
import { vaultSteps } from "../vault/vault-steps.ts";
import { worktreeSteps } from "../worktrees/worktree-steps.ts";

/** SQL by name, such as "plans/1". Each step runs once in every data folder; one that has been released never changes. */
export type SchemaSteps = Readonly<Record<`${string}/${number}`, string>>;

/**
 * The steps of each family, which stand beside its code. They run by number and touch no other family's tables:
 * a data folder may have seen the families in any order.
 */
export const schemaFamilies: readonly SchemaSteps[] = [
  auditSteps, botSteps, bridgeSteps, chatSteps, guardSteps, ideaSteps, ownersStoreSteps, pageStoreSteps, planSteps, projectSteps, recallSteps, vaultSteps, visitorSteps, worktreeSteps,
];
