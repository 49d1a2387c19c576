/*
 * Offers listing, reading, saving and deleting of plans, which live in the database and are
 * mirrored as files in their projects. Both sides share one database. Reading also reports what
 * was changed in a plan's file, and saving requires that the caller has taken exactly that change
 * in.
 */
import type { PlanOperations } from "#common/operations/plan-operations.ts";
import type { PlanKey } from "#common/plans/plan-record.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { DataFolder } from "../data/data-folder.ts";
import { ProjectRegistry } from "../projects/project-registry.ts";
import { PlanMirror } from "./plan-mirror.ts";
import { PlanStore } from "./plan-store.ts";

export function planFamily({ path, database }: Pick<DataFolder, "path" | "database">): () => PlanOperations {
  const plans = new PlanStore(database);
  const mirror = new PlanMirror(new ProjectRegistry(database, path));
  // Compares the file with the newest stored text. The earlier texts are passed as a function, so
  // they are loaded only if asked for.
  const findWritten = (key: PlanKey) => {
    const head = plans.headOf(key);
    return head ? mirror.findChange(head, plans.textOf(key, head.version), () => plans.get(key)?.plan.revisions.slice(0, -1).map(({ markdown }) => markdown) ?? []) : undefined;
  };

  const operations: PlanOperations = {
    plansList: async ({ companyEntityId, projectPath }) => {
      const all = plans.list(companyEntityId);
      return { ok: true, plans: projectPath ? all.filter((plan) => plan.projectPath === projectPath) : all };
    },
    plansGet: async (key) => {
      const stored = plans.get(key);
      const written = findWritten(key);
      return { ok: true, stored: stored && { ...stored, ...(written !== undefined && { written }) } };
    },
    plansSave: async (plan) => {
      try {
        const before = plans.headOf(plan);
        // `takesIn` must equal what the file holds now, or be undefined if there is no change;
        // otherwise saving would overwrite somebody's words.
        if (findWritten(plan) !== plan.takesIn) return { ok: false, isOutdated: true, error: "Somebody has written into the plan's file in the project meanwhile." };
        const saved = plans.save(plan);
        // The store decides first: if it refuses, the files stay untouched.
        if (!saved.ok) return saved;
        // A plan that has moved to another project leaves no file in the old one.
        if (before && before.projectPath !== plan.head.projectPath) mirror.remove(before);
        mirror.write(plan.head, plans.textOf(plan, plan.revisions.at(-1)));
        return saved;
      } catch (error) {
        return { ok: false, isOutdated: false, error: `The plan could not be saved: ${reasonOf(error)}` };
      }
    },
    plansDelete: async (key) => {
      // Read before the removal, since the store can't tell afterwards which file belonged to the
      // plan.
      const plan = plans.headOf(key);
      plans.remove(key);
      if (plan) mirror.remove(plan);
    },
  };
  return () => operations;
}
