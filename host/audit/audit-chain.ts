import { createHash, createHmac, timingSafeEqual } from "node:crypto";
import type { Database } from "node-sqlite3-wasm";
import type { AuditEvent, ChainedAuditEvent, RecoveryOperations } from "#common/operations/recovery-operations.ts";
import { inTransaction } from "../data/database.ts";

type Verdict = Awaited<ReturnType<RecoveryOperations["verifyAuditChain"]>>;

interface Head {
  count: number;
  hash: string;
  seal: string;
}

/**
 * What has happened in each company, in a chain: every entry's hash holds the one before, and the last one is sealed with the vault's key. So a
 * changed row, a missing one and a chain that was made anew are found.
 */
export class AuditChain {
  readonly #database: Database;
  readonly #getKey: () => Promise<Buffer>;

  constructor(database: Database, getKey: () => Promise<Buffer>) {
    this.#database = database;
    this.#getKey = getKey;
  }

  async append(events: readonly AuditEvent[]): Promise<void> {
    if (events.length === 0) return;
    const key = await this.#getKey();
    inTransaction(this.#database, () => {
      for (const event of events) this.#add({ ...event, at: event.at ?? Date.now() }, key);
    });
  }

  /** Oldest first. */
  read(company: string, limit: number): ChainedAuditEvent[] {
    const rows = this.#database.all("SELECT event, hash FROM audit_events WHERE company = ? ORDER BY number DESC LIMIT ?", [company, limit]);
    return rows.reverse().map(({ event, hash }) => ({ ...(JSON.parse(String(event)) as AuditEvent & { at: number }), hash: String(hash) }));
  }

  async verify(company: string): Promise<Verdict> {
    const rows = this.#database.all("SELECT event, hash FROM audit_events WHERE company = ? ORDER BY number", [company]);
    const head = this.#headOf(company);
    const known = { totalEntries: rows.length, companyEntityId: company, headHash: head?.hash ?? "" };
    let before = "";
    for (const [index, { event, hash }] of rows.entries()) {
      if (hashOf(before, String(event)) !== hash) return { ...known, valid: false, reason: `Entry ${index + 1} was changed, or one before it is missing.` };
      before = String(hash);
    }
    if (!head) return rows.length === 0 ? { ...known, valid: true } : { ...known, valid: false, reason: "The chain has lost its seal." };
    if (head.count !== rows.length || head.hash !== before) return { ...known, valid: false, reason: "The last entries are missing." };
    const isSealed = isSame(head.seal, sealOf(await this.#getKey(), company, head));
    return isSealed ? { ...known, valid: true } : { ...known, valid: false, reason: "The chain was sealed with another key." };
  }

  #add(event: AuditEvent & { at: number }, key: Buffer): void {
    const { companyEntityId: company } = event;
    const head = this.#headOf(company);
    const text = JSON.stringify(event);
    const next = { count: (head?.count ?? 0) + 1, hash: hashOf(head?.hash ?? "", text) };
    this.#database.run("INSERT INTO audit_events (company, event, hash) VALUES (?, ?, ?)", [company, text, next.hash]);
    this.#database.run("INSERT OR REPLACE INTO audit_heads (company, count, hash, seal) VALUES (?, ?, ?, ?)", [
      company, next.count, next.hash, sealOf(key, company, next),
    ]);
  }

  #headOf(company: string): Head | null {
    return this.#database.get("SELECT count, hash, seal FROM audit_heads WHERE company = ?", [company]) as unknown as Head | null;
  }
}

function hashOf(before: string, event: string): string {
  return createHash("sha256").update(`${before}\n${event}`).digest("hex");
}

function sealOf(key: Buffer, company: string, { count, hash }: Omit<Head, "seal">): string {
  return createHmac("sha256", key).update(`audit\n${company}\n${count}\n${hash}`).digest("hex");
}

function isSame(one: string, other: string): boolean {
  return one.length === other.length && timingSafeEqual(Buffer.from(one), Buffer.from(other));
}
