import type { Database } from "node-sqlite3-wasm";
import type { SavedPlan, StoredPlan } from "#common/operations/plan-operations.ts";
import type { PlanArtifact, PlanHead, PlanKey, PlanRevision, PlanSummary } from "#common/plans/plan-record.ts";
import { inTransaction } from "../data/database.ts";
import { readJsonRecord } from "../data/read-json-record.ts";

const findPlan = "SELECT head, revisions, undone_revisions, change FROM plans WHERE company = ? AND id = ?";
const savePlan = `
  INSERT OR REPLACE INTO plans (company, id, head, revisions, undone_revisions, change, updated_at) VALUES (?, ?, ?, ?, ?, ?, ?)
`;
const ofPlan = "FROM plan_revisions WHERE company = ? AND plan_id = ?";
const saveRevision = "INSERT OR REPLACE INTO plan_revisions (company, plan_id, version, record) VALUES (?, ?, ?, ?)";
const outdated = { ok: false, isOutdated: true, error: "Another window has changed this plan meanwhile." } as const;

export class PlanStore {
  readonly #database: Database;

  constructor(database: Database) {
    this.#database = database;
  }

  list(company: string): PlanSummary[] {
    const rows = this.#database.all("SELECT head FROM plans WHERE company = ? ORDER BY updated_at DESC", [company]);
    return rows.map(({ head }) => readJsonRecord(head) as PlanHead | null).filter((head) => head !== null).map(summaryOf);
  }

  /** The newest plan that is still worked on in a project, whatever company it belongs to. */
  findOpen(projectPath: string): PlanHead | null {
    const rows = this.#database.all("SELECT head FROM plans ORDER BY updated_at DESC");
    const heads = rows.map(({ head }) => readJsonRecord(head) as PlanHead | null);
    return heads.find((head) => head?.projectPath === projectPath && head.status !== "completed" && head.status !== "superseded") ?? null;
  }

  get(key: PlanKey): StoredPlan | null {
    const row = this.#find(key);
    if (!row) return null;
    const records = this.#database.all(`SELECT version, record ${ofPlan}`, [key.companyEntityId, key.planId]);
    const byVersion = new Map(records.map(({ version, record }) => [Number(version), readJsonRecord(record) as PlanRevision | null]));
    const read = (versions: number[]) => versions.map((version) => byVersion.get(version)).filter((revision) => !!revision);
    const plan: PlanArtifact = { ...row.head, revisions: read(row.revisions), undoneRevisions: read(row.undoneRevisions) };
    return { plan, change: row.change };
  }

  headOf(key: PlanKey): PlanHead | null {
    return this.#find(key)?.head ?? null;
  }

  textOf({ companyEntityId, planId }: PlanKey, version = 0): string {
    const row = this.#database.get(`SELECT record ${ofPlan} AND version = ?`, [companyEntityId, planId, version]);
    return String(readJsonRecord(row?.["record"])?.["markdown"] ?? "");
  }

  save({ companyEntityId, planId, head, revisions, undoneRevisions, changed, basedOn }: SavedPlan): { ok: true; change: number } | typeof outdated {
    const key = [companyEntityId, planId];
    return inTransaction(this.#database, () => {
      const before = this.#find({ companyEntityId, planId })?.change ?? 0;
      if (before !== basedOn) return outdated;
      for (const revision of changed) this.#database.run(saveRevision, [...key, revision.version, JSON.stringify(revision)]);
      const versions = new Set([...revisions, ...undoneRevisions]);
      const stored = this.#database.all(`SELECT version ${ofPlan}`, key).map(({ version }) => Number(version));
      for (const version of stored) if (!versions.delete(version)) this.#database.run(`DELETE ${ofPlan} AND version = ?`, [...key, version]);
      if (versions.size > 0) throw new Error(`Version ${[...versions].join(", ")} of the plan has never been saved.`);
      const change = before + 1;
      this.#database.run(savePlan, [
        ...key, JSON.stringify(head), JSON.stringify(revisions), JSON.stringify(undoneRevisions), change, head.updatedAt,
      ]);
      return { ok: true, change };
    });
  }

  remove({ companyEntityId, planId }: PlanKey): void {
    inTransaction(this.#database, () => {
      this.#database.run(`DELETE ${ofPlan}`, [companyEntityId, planId]);
      this.#database.run("DELETE FROM plans WHERE company = ? AND id = ?", [companyEntityId, planId]);
    });
  }

  /** Null also for a plan that damage has made unreadable: the next save replaces it. */
  #find({ companyEntityId, planId }: PlanKey): { head: PlanHead; revisions: number[]; undoneRevisions: number[]; change: number } | null {
    const row = this.#database.get(findPlan, [companyEntityId, planId]);
    const head = readJsonRecord(row?.["head"]) as PlanHead | null;
    if (!row || !head) return null;
    return {
      head,
      revisions: JSON.parse(String(row["revisions"])) as number[],
      undoneRevisions: JSON.parse(String(row["undone_revisions"])) as number[],
      change: Number(row["change"]),
    };
  }
}

function summaryOf({ createdAt: _createdAt, pinnedInvariants: _pinned, canUndo, canRedo, ...summary }: PlanHead): PlanSummary {
  return { ...summary, ...(canUndo && { canUndo }), ...(canRedo && { canRedo }) };
}
