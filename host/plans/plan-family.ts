import type { PlanOperations } from "#common/operations/plan-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { DataFolder } from "../data/data-folder.ts";
import { ProjectRegistry } from "../projects/project-registry.ts";
import { PlanMirror } from "./plan-mirror.ts";
import { PlanStore } from "./plan-store.ts";

export function planFamily({ path, database }: Pick<DataFolder, "path" | "database">): () => PlanOperations {
  const plans = new PlanStore(database);
  const mirror = new PlanMirror(new ProjectRegistry(database, path));

  const operations: PlanOperations = {
    plansList: async ({ companyEntityId, projectPath }) => {
      const all = plans.list(companyEntityId);
      return { ok: true, plans: projectPath ? all.filter((plan) => plan.projectPath === projectPath) : all };
    },
    plansGet: async (key) => ({ ok: true, stored: plans.get(key) }),
    plansSave: async (plan) => {
      try {
        const before = plans.headOf(plan);
        const saved = plans.save(plan);
        if (!saved.ok) return saved;
        if (before && before.projectPath !== plan.head.projectPath) mirror.remove(before);
        mirror.write(plan.head, plans.textOf(plan, plan.revisions.at(-1)));
        return saved;
      } catch (error) {
        return { ok: false, isOutdated: false, error: `The plan could not be saved: ${reasonOf(error)}` };
      }
    },
    plansDelete: async (key) => {
      const plan = plans.headOf(key);
      plans.remove(key);
      if (plan) mirror.remove(plan);
    },
  };
  return () => operations;
}
