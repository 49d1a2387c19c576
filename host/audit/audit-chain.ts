import { createHash, createHmac, timingSafeEqual } from "node:crypto";
import { setImmediate as othersTurn } from "node:timers/promises";
import type { Database } from "node-sqlite3-wasm";
import type { AuditEvent, ChainedAuditEvent, RecoveryOperations } from "#common/operations/recovery-operations.ts";
import { resolveCompanyWorkspaceIdentity } from "#common/projects/company-identity.ts";
import { inTransaction } from "../data/database.ts";

type Verdict = Awaited<ReturnType<RecoveryOperations["verifyAuditChain"]>>;

interface Head {
  count: number;
  hash: string;
  seal: string;
}

/** Other windows get their answers between two pieces of a long log. */
const atOnce = 1000;
/** What is noted close together is sealed at once. */
const gatheringMs = 50;
/** What concerns the whole computer, such as a device that was let in. */
const { companyEntityId: ownChain } = resolveCompanyWorkspaceIdentity({});
const newKey = "began_with_new_key";

/**
 * What has happened in each company, in a chain: every entry's hash holds the one before, and the last one is sealed with the vault's key. So a
 * changed row, a missing one and a chain that was made anew are found.
 */
export class AuditChain {
  readonly #database: Database;
  readonly #getKey: () => Promise<Buffer>;
  #sealing: Promise<void> = Promise.resolve();
  #timer: NodeJS.Timeout | undefined;

  constructor(database: Database, getKey: () => Promise<Buffer>) {
    this.#database = database;
    this.#getKey = getKey;
  }

  /** What has happened stays so when it can't be noted, as on a full disk. */
  note(...events: readonly AuditEvent[]): void {
    try {
      this.#keep(events);
    } catch (error) {
      console.error("[DaraVor Host] the audit log misses", events.map(({ action }) => action), error);
    }
  }

  /** For who can do something about an event that wasn't stored. */
  async append(events: readonly AuditEvent[]): Promise<void> {
    this.#keep(events);
  }

  /** Stores them at once, so that they outlive a crash. Their seal follows, for the system may ask the owner for the vault's key. */
  #keep(events: readonly AuditEvent[]): void {
    if (events.length === 0) return;
    const texts = events.map((event) => JSON.stringify({ ...event, at: event.at ?? Date.now() }));
    // One statement, so that it can stand in the transaction of what it tells of.
    this.#database.run("INSERT INTO audit_waiting (event) SELECT value FROM json_each(?) ORDER BY key", [JSON.stringify(texts)]);
    this.#timer ??= setTimeout(() => void this.#sealWaiting().catch(() => {}), gatheringMs).unref();
  }

  /** Those of the company and of this computer, oldest first. */
  async read(company: string, limit: number): Promise<ChainedAuditEvent[]> {
    // Without the vault's key, the earlier ones can still be read.
    await this.#sealWaiting().catch(() => {});
    const rows = chainsOf(company).flatMap((chain) =>
      this.#database.all("SELECT number, event, hash FROM audit_events WHERE company = ? ORDER BY number DESC LIMIT ?", [chain, limit]));
    return rows.toSorted((one, other) => Number(one["number"]) - Number(other["number"])).slice(-limit)
      .map(({ event, hash }) => ({ ...(JSON.parse(String(event)) as AuditEvent & { at: number }), hash: String(hash) }));
  }

  /** The company's entries and this computer's. */
  async verify(company: string): Promise<Verdict> {
    await this.#sealWaiting();
    const verdicts: Verdict[] = [];
    for (const chain of chainsOf(company)) verdicts.push(await this.#verifyChain(chain));
    const [own] = verdicts;
    const reason = verdicts.find(({ valid }) => !valid)?.reason;
    return {
      valid: reason === undefined, totalEntries: verdicts.reduce((sum, { totalEntries }) => sum + totalEntries, 0),
      companyEntityId: company, headHash: own?.headHash || (verdicts.at(-1)?.headHash ?? ""), ...(reason !== undefined && { reason }),
    };
  }

  async #verifyChain(company: string): Promise<Verdict> {
    const head = this.#headOf(company);
    // What comes while it looks is no part of it.
    const end = Number(this.#database.get("SELECT max(number) AS number FROM audit_events")?.["number"] ?? 0);
    let [before, last, count, sealedAnewAt] = ["", 0, 0, 0];
    for (;;) {
      const rows = this.#database.all("SELECT number, event, hash FROM audit_events WHERE company = ? AND number > ? AND number <= ? ORDER BY number LIMIT ?", [
        company, last, end, atOnce,
      ]);
      for (const { number, event, hash } of rows) {
        count += 1;
        if (hashOf(before, String(event)) !== hash) return verdict(`Entry ${count} was changed, or one before it is missing.`);
        if (String(event).includes(newKey) && (JSON.parse(String(event)) as AuditEvent).action === newKey) sealedAnewAt = count;
        [before, last] = [String(hash), Number(number)];
      }
      if (rows.length < atOnce) break;
      await othersTurn();
    }
    if (!head) return count === 0 ? verdict() : verdict("The log has lost its seal.");
    if (head.count !== count || head.hash !== before) return verdict("The last entries are missing, or somebody has added some.");
    if (!isSealedWith(await this.#getKey(), company, head)) return verdict("The log was sealed with another key than this vault's.");
    return sealedAnewAt > 1 ? verdict(`Nothing vouches for the first ${sealedAnewAt - 1} entries: the key that sealed them is gone. All later ones are as they were written.`) : verdict();

    function verdict(reason?: string): Verdict {
      return { valid: reason === undefined, totalEntries: head?.count ?? count, companyEntityId: company, headHash: head?.hash ?? "", ...(reason !== undefined && { reason }) };
    }
  }

  /** In the order in which they were noted. */
  #sealWaiting(): Promise<void> {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    const seal = async () => {
      while (this.#database.get("SELECT 1 FROM audit_waiting LIMIT 1")) {
        const key = await this.#getKey();
        inTransaction(this.#database, () => this.#sealSome(key));
        await othersTurn();
      }
    };
    this.#sealing = this.#sealing.then(seal, seal);
    return this.#sealing;
  }

  #sealSome(key: Buffer): void {
    const heads = new Map<string, Omit<Head, "seal">>();
    const rows = this.#database.all("SELECT number, event FROM audit_waiting ORDER BY number LIMIT ?", [atOnce]);
    for (const { event: text } of rows) {
      const { id, ...event } = JSON.parse(String(text)) as AuditEvent & { at: number };
      // The page sends again what it doesn't know to have arrived.
      if (id && this.#database.get("SELECT 1 FROM audit_events WHERE id = ?", [id])) continue;
      const { companyEntityId: company } = event;
      const head = heads.get(company) ?? this.#begin(company, key);
      heads.set(company, this.#add(head, event, id ?? null));
    }
    for (const [company, head] of heads) {
      this.#database.run("INSERT OR REPLACE INTO audit_heads (company, count, hash, seal) VALUES (?, ?, ?, ?)", [company, head.count, head.hash, sealOf(key, company, head)]);
    }
    this.#database.run("DELETE FROM audit_waiting WHERE number <= ?", [Number(rows.at(-1)?.["number"])]);
  }

  /** A new seal must not vouch for what was never under this one. */
  #begin(company: string, key: Buffer): Omit<Head, "seal"> {
    const head = this.#headOf(company);
    if (head ? isSealedWith(key, company, head) : !this.#database.get("SELECT 1 FROM audit_events WHERE company = ? LIMIT 1", [company])) return head ?? { count: 0, hash: "" };
    const last = this.#database.get("SELECT hash, (SELECT count(*) FROM audit_events WHERE company = ?) AS count FROM audit_events WHERE company = ? ORDER BY number DESC LIMIT 1", [company, company]);
    const event = { companyEntityId: company, category: "audit", action: newKey, target: "audit log", outcome: "done", actor: "studio", at: Date.now() };
    return this.#add({ count: Number(last?.["count"] ?? 0), hash: String(last?.["hash"] ?? "") }, event, null);
  }

  #add(head: Omit<Head, "seal">, event: AuditEvent, id: string | null): Omit<Head, "seal"> {
    const text = JSON.stringify(event);
    const next = { count: head.count + 1, hash: hashOf(head.hash, text) };
    this.#database.run("INSERT INTO audit_events (company, id, event, hash) VALUES (?, ?, ?, ?)", [event.companyEntityId, id, text, next.hash]);
    return next;
  }

  #headOf(company: string): Head | null {
    return this.#database.get("SELECT count, hash, seal FROM audit_heads WHERE company = ?", [company]) as unknown as Head | null;
  }
}

function chainsOf(company: string): string[] {
  return [...new Set([company, ownChain])];
}

function hashOf(before: string, event: string): string {
  return createHash("sha256").update(`${before}\n${event}`).digest("hex");
}

function sealOf(key: Buffer, company: string, { count, hash }: Omit<Head, "seal">): string {
  return createHmac("sha256", key).update(`audit\n${company}\n${count}\n${hash}`).digest("hex");
}

function isSealedWith(key: Buffer, company: string, head: Head): boolean {
  const seal = sealOf(key, company, head);
  return seal.length === head.seal.length && timingSafeEqual(Buffer.from(seal), Buffer.from(head.seal));
}
