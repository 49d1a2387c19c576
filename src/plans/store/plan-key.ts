/*
 * Names and compares plans by company and id together, since two companies may use the same plan
 * id.
 */
import type { PlanKey } from "#common/plans/plan-record.ts";

export function planKeyText({ companyEntityId, planId }: PlanKey): string {
  return `${companyEntityId}:${planId}`;
}

export function isSamePlan(one: PlanKey, other: PlanKey): boolean {
  return one.planId === other.planId && one.companyEntityId === other.companyEntityId;
}
