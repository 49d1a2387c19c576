import { createHash, randomBytes } from "node:crypto";
import type { Database } from "node-sqlite3-wasm";
import { createId } from "#common/ids.ts";
import type { BridgeProgram } from "#common/operations/bridge-operations.ts";

const addProgram = `
  INSERT INTO bridge_programs (id, platform, label, token_hash, added_at, last_seen_at, project_path, after_message)
  VALUES (?, ?, ?, ?, ?, 0, '', (SELECT coalesce(max(number), 0) FROM bridge_messages))
`;
/** One that says nothing for so long, and holds no connection, counts as gone. */
const presentMs = 60_000;

const names: Readonly<Record<string, string>> = {
  claude_code: "Claude Code", cursor: "Cursor", windsurf: "Windsurf", codex_cli: "Codex CLI", vscode: "VS Code", zerudoravoz: "Zerudoravoz",
  daravor: "Another studio",
};

interface Presence {
  openConnections: number;
  lastSeenAt: number;
  /** The same by a clock that nobody sets. */
  lastSeen: number;
  goodbye?: NodeJS.Timeout;
}

/** The programs that the owner has let onto the bridge. Of each token only the hash is kept. */
export class ProgramStore {
  readonly #database: Database;
  readonly #onChange: () => void;
  readonly #presences = new Map<string, Presence>();

  constructor(database: Database, onChange: () => void) {
    this.#database = database;
    this.#onChange = onChange;
  }

  list(): BridgeProgram[] {
    const rows = this.#database.all("SELECT * FROM bridge_programs ORDER BY added_at") as unknown as
      { id: string; platform: string; label: string; added_at: number; last_seen_at: number; project_path: string }[];
    return rows.map((row) => ({
      id: row.id, platform: row.platform, label: row.label, addedAt: row.added_at,
      lastSeenAt: this.#presences.get(row.id)?.lastSeenAt ?? row.last_seen_at,
      isConnected: this.#isPresent(row.id), projectPath: row.project_path,
    }));
  }

  find(id: string): BridgeProgram | undefined {
    return this.list().find((program) => program.id === id);
  }

  /** The number of the last message from before the program came. */
  lastMessageBefore(id: string): number {
    return Number(this.#database.get("SELECT after_message FROM bridge_programs WHERE id = ?", [id])?.["after_message"] ?? 0);
  }

  add(platform: string, label: string, id = createId("prog")): { program: BridgeProgram; token: string } {
    const token = `dvb_${randomBytes(32).toString("base64url")}`;
    this.#database.run(addProgram, [id, platform, label || names[platform] || "MCP Agent", hash(token), Date.now()]);
    return { program: this.find(id) as BridgeProgram, token };
  }

  rename(id: string, label: string): void {
    this.#database.run("UPDATE bridge_programs SET label = ? WHERE id = ?", [label, id]);
    this.#onChange();
  }

  remove(id: string): void {
    this.#database.run("DELETE FROM bridge_programs WHERE id = ?", [id]);
    clearTimeout(this.#presences.get(id)?.goodbye);
    this.#presences.delete(id);
  }

  /** Looked up by its hash, so that the time it takes tells nothing of a token. */
  idOf(token: string): string | null {
    const row = this.#database.get("SELECT id FROM bridge_programs WHERE token_hash = ?", [hash(token)]);
    return row ? String(row["id"]) : null;
  }

  /** For a program that shows its token without telling it. */
  hashesOf(platform: string): string[] {
    return this.#database.all("SELECT token_hash FROM bridge_programs WHERE platform = ?", [platform]).map((row) => String(row["token_hash"]));
  }

  setProject(id: string, projectPath: string): void {
    this.#database.run("UPDATE bridge_programs SET project_path = ? WHERE id = ?", [projectPath, id]);
    this.#onChange();
  }

  /** A request of the program begins. Gives back what ends it. */
  greet(id: string): () => void {
    const wasPresent = this.#isPresent(id);
    const presence = this.#presences.get(id) ?? { openConnections: 0, lastSeenAt: 0, lastSeen: -Infinity };
    this.#presences.set(id, presence);
    clearTimeout(presence.goodbye);
    presence.openConnections += 1;
    this.#see(id, presence);
    if (!wasPresent) this.#onChange();
    return () => {
      presence.openConnections -= 1;
      if (presence.openConnections > 0 || this.#presences.get(id) !== presence) return;
      this.#see(id, presence);
      presence.goodbye = setTimeout(this.#onChange, presentMs + 1).unref();
    };
  }

  close(): void {
    for (const { goodbye } of this.#presences.values()) clearTimeout(goodbye);
    this.#presences.clear();
  }

  #see(id: string, presence: Presence): void {
    const wasLongAgo = performance.now() - presence.lastSeen > presentMs;
    Object.assign(presence, { lastSeenAt: Date.now(), lastSeen: performance.now() });
    // Each write waits for the disk.
    if (wasLongAgo) this.#database.run("UPDATE bridge_programs SET last_seen_at = ? WHERE id = ?", [presence.lastSeenAt, id]);
  }

  #isPresent(id: string): boolean {
    const presence = this.#presences.get(id);
    return presence !== undefined && (presence.openConnections > 0 || performance.now() - presence.lastSeen <= presentMs);
  }
}

function hash(token: string): string {
  return createHash("sha256").update(token).digest("hex");
}
