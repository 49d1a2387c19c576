import type { Database } from "node-sqlite3-wasm";

interface OwnersTable {
  /** What the owner calls what stands in it; null for the studio's own notes, which he doesn't miss. */
  name: string | null;
  /** The columns that hold JSON. Damage may leave the file sound and a record unreadable. */
  records?: readonly string[];
}

/** Each table of the database but the list of its steps. */
export const ownersTables: Readonly<Record<string, OwnersTable>> = {
  chats: { name: "chats", records: ["chat"] },
  chat_messages: { name: "chats", records: ["message"] },
  cold_capsules: { name: "chats", records: ["capsule"] },
  removed_chats: { name: null },
  saved_notes: { name: null },
  projects: { name: "projects", records: ["record"] },
  plans: { name: "plans", records: ["head", "revisions", "undone_revisions"] },
  plan_revisions: { name: "plans", records: ["record"] },
  vault_entries: { name: "passwords", records: ["entry", "other_ids"] },
  settings_secrets: { name: "keys" },
  recall_documents: { name: "notes" },
  page_store: { name: "settings" },
  owners_store: { name: "settings" },
  bridge_messages: { name: "messages with coding programs", records: ["message", "standing"] },
  bot_database: { name: "records of bots", records: ["entry"] },
  bot_notes: { name: null, records: ["note"] },
  bridge_programs: { name: "connections to coding programs" },
  ideas: { name: "ideas", records: ["record"] },
  section_assignments: { name: "bots' parts of your apps", records: ["record"] },
  section_worktrees: { name: null, records: ["record"] },
  guard_trail: { name: null },
  audit_events: { name: "the audit log", records: ["event"] },
  audit_heads: { name: null },
  audit_waiting: { name: null, records: ["event"] },
  visitor_questions: { name: "questions of visitors" },
};

const findTables = "SELECT name FROM pragma_table_list WHERE schema = 'main' AND type = 'table' AND name NOT LIKE 'sqlite_%' AND name <> 'schema_steps'";
const findTablesOnPages = `
  SELECT DISTINCT tbl_name AS name FROM dbstat JOIN sqlite_schema USING (name) WHERE pageno IN (SELECT value FROM json_each(?))
`;

export function tablesOf(database: Database): string[] {
  return database.all(findTables).map(({ name }) => String(name));
}

/** Not even a note of what the owner has deleted. */
export function isEmpty(database: Database): boolean {
  return tablesOf(database).every((table) => !database.get(`SELECT 1 FROM ${table} LIMIT 1`));
}

export function countRecords(database: Database): number {
  const owners = tablesOf(database).filter((table) => ownersTables[table]?.name !== null);
  return owners.reduce((sum, table) => sum + Number(database.get(`SELECT count(*) AS count FROM ${table}`)?.["count"]), 0);
}

/** What he has made; a studio that has only been opened has settings and keys, too. */
export function holdsWork(database: Database): boolean {
  const madeByHim = tablesOf(database).filter((table) => !["page_store", "settings_secrets"].includes(table) && ownersTables[table]?.name !== null);
  return madeByHim.some((table) => database.get(`SELECT 1 FROM ${table} LIMIT 1`));
}

/** "412 chats and 3 projects" */
export function describeWork(database: Database): string {
  const present = new Set(tablesOf(database));
  const counts = ["chat", "project"].map((name) => {
    const count = present.has(`${name}s`) ? Number(database.get(`SELECT count(*) AS count FROM ${name}s`)?.["count"]) : 0;
    return `${count.toLocaleString("en")} ${name}${count === 1 ? "" : "s"}`;
  });
  return counts.join(" and ");
}

/** The owner deletes some of what he has, hardly ever most of it at once. */
export function isFarEmptier(records: number, before: number): boolean {
  return records * 2 < before;
}

/** A record that can't be read, though the file is sound. */
export function findUnreadableRecord(database: Database): string | null {
  for (const table of tablesOf(database)) {
    const present = new Set(database.all("SELECT name FROM pragma_table_info(?)", [table]).map(({ name }) => name));
    for (const column of ownersTables[table]?.records ?? []) {
      // An earlier step may have made the table without it.
      if (!present.has(column)) continue;
      if (database.get(`SELECT 1 FROM ${table} WHERE NOT json_valid(${column}) LIMIT 1`)) return `unreadable record in ${table}`;
    }
  }
  return null;
}

/** "your chats, plans and keys", null where the owner misses nothing. */
export function nameForOwner(tables: Iterable<string>): string | null {
  const concerned = new Set(tables);
  const names = new Set(Object.entries(ownersTables).flatMap(([table, { name }]) => (concerned.has(table) && name ? name : [])));
  return names.size > 0 ? `your ${new Intl.ListFormat("en-GB").format(names)}` : null;
}

export function tablesOnPages(database: Database, pages: Iterable<number>): string[] {
  const found = database.all(findTablesOnPages, [JSON.stringify([...pages])]);
  return found.map(({ name }) => String(name));
}
