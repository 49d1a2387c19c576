/*
 * Makes a backup of all lists that Jobber offers a key, and tries out a key before it is saved. A
 * backup learns the schema first, then reads one list after the other into an archive, and closes
 * that with a manifest. Trouble with one list is noted there and the others go on, whereas a stop
 * or a refused key ends the run and discards the archive.
 */
import { setTimeout as pause } from "node:timers/promises";
import { isRecord } from "#common/is-record.ts";
import type { BackupAnswer, BackupManifest, BackupRequest, KeyTried } from "#common/operations/connector-operations.ts";
import type { VaultOperations } from "#common/operations/vault-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { Ask } from "../ask-service.ts";
import { graphqlOf, SignInRequired } from "./ask-graphql.ts";
import { GraphqlSchema, type PagedList } from "./graphql-schema.ts";
import { jobberOrigin, openJobber, renewKey } from "./jobber-access.ts";
import { ListReader, type Entry } from "./list-reader.ts";
import { ServiceArchive } from "./service-archive.ts";

/** Jobber answers no call that doesn't name one, and gives up each after a year or more. */
const interfaceVersion = "2025-04-16";
/** All others refer to these, however long ago they came. */
const alwaysWhole = "clients";

interface Surroundings {
  vault: Pick<VaultOperations, "vaultList" | "vaultGetCredentials" | "vaultSave">;
  ask: Ask;
  /** Where the owner's downloads are. */
  folder: string;
  signal: AbortSignal;
}

/** Never rejects. */
export async function backUpJobber(request: BackupRequest, surroundings: Surroundings): Promise<BackupAnswer> {
  const { signal } = surroundings;
  try {
    const { schema, reader } = await learnJobber(request.workspaceId, surroundings);
    if (schema.lists.length === 0) return { ok: false, summaryMarkdown: "Jobber offers this key no lists. Nothing was saved." };
    // Without `await` a rejection would pass by the `catch` below.
    return await keepAll({ schema, reader }, request, surroundings);
  } catch (error) {
    // Comes first, since a stop can surface as any kind of error.
    if (signal.aborted) return { ok: false, summaryMarkdown: "The backup was stopped, and nothing of it was kept." };
    return error instanceof SignInRequired ? { ok: false, requiresLogin: true, summaryMarkdown: `Sign-in required. ${error.message}` } : { ok: false, summaryMarkdown: `No backup was made. ${reasonOf(error)}` };
  }
}

/** Never rejects. */
export async function tryJobberKey(given: string, ask: Ask): Promise<KeyTried> {
  let key = given;
  try {
    const renewed = await renewKey(given, ask);
    // Kept outside the `try`, as the given key may be used up now: even where the question below
    // fails, the answer carries the renewed one.
    ({ key } = renewed);
    // Gives the same token again, so a refusal ends at once as `SignInRequired`. Nor are there
    // pauses between attempts.
    const askJobber = graphqlOf({ ...jobberAt(interfaceVersion), key: renewed.token, renewKey: async () => renewed.token, ask, pause: async () => {} });
    const { data: { account } } = await askJobber("{ account { name } }");
    return { isRefused: false, problem: "", key, account: isRecord(account) && typeof account["name"] === "string" ? account["name"] : "" };
  } catch (error) {
    return { isRefused: error instanceof SignInRequired, account: "", key, problem: reasonOf(error) };
  }
}

function jobberAt(version: string) {
  return { name: "Jobber", address: new URL("/api/graphql", jobberOrigin), headers: { "x-jobber-graphql-version": version } };
}

async function learnJobber(workspaceId: string, { vault, ask, signal }: Surroundings): Promise<{ schema: GraphqlSchema; reader: ListReader }> {
  const openKey = () => openJobber(workspaceId, vault, ask);
  const wait = (ms: number) => pause(ms, undefined, { signal });
  // Fetched once for both versions that may be tried. `openKey` is called again only when Jobber
  // refuses the token.
  const key = await openKey();
  const learn = async (version: string) => {
    const askJobber = graphqlOf({
      ...jobberAt(version), key, renewKey: openKey,
      ask: (name, request) => {
        // Throws before there is a promise, so the `catch` in `graphqlOf` doesn't take it for a
        // failed call, and the query ends without another attempt.
        signal.throwIfAborted();
        return ask(name, request);
      },
      pause: wait,
    });
    const schema = await GraphqlSchema.read(async (query) => (await askJobber(query)).data);
    return { schema, reader: new ListReader(schema, askJobber, wait) };
  };
  return learn(interfaceVersion).catch((error: unknown) => {
    // Where the error speaks of a version, the dates in it are sorted as text, which puts the
    // newest last.
    const newest = /version/i.test(reasonOf(error)) && reasonOf(error).match(/\b20\d\d-\d\d-\d\d\b/g)?.toSorted().at(-1);
    // Only a newer version is worth another attempt. That one has no `catch` of its own, so there
    // is no third.
    if (!newest || newest <= interfaceVersion) throw error;
    return learn(newest);
  });
}

async function keepAll({ schema, reader }: { schema: GraphqlSchema; reader: ListReader }, { dateRangeStart, dateRangeEnd }: BackupRequest, { folder, signal }: Surroundings): Promise<BackupAnswer> {
  // Both ends are needed: with one alone, everything is kept.
  const range = dateRangeStart && dateRangeEnd ? { start: dateRangeStart, end: dateRangeEnd } : null;
  // The Swedish form puts the year first, so names sort by time. Colons become dots, as not every
  // file system takes them in a name.
  const runId = new Date().toLocaleString("sv").replaceAll(":", ".");
  const archive = new ServiceArchive(folder, `Jobber backup ${runId}`);
  const entities: BackupManifest["entities"] = {};
  try {
    for (const list of schema.lists) entities[list.name] = await keepList(list, { reader, archive, isWanted: (entry) => !range || list.name === alwaysWhole || isWithin(entry, range), signal });
  } catch (error) {
    archive.discard();
    throw error;
  }
  // `allPagesSwept` looks at the problems of the lists alone. Fields withheld or left out are
  // named, but don't make a backup incomplete.
  const manifest: BackupManifest = {
    runId, service: "Jobber", finishedAt: new Date().toISOString(), dateRange: range, latestDirectory: archive.folder,
    allPagesSwept: Object.values(entities).every(({ problem }) => !problem),
    totalRecordsAcrossAllTables: Object.values(entities).reduce((sum, { total }) => sum + total, 0),
    entities, withheldFields: reader.refused.ofNone, leftOutFields: reader.leftOutFields,
  };
  archive.close(manifest);
  return { ok: manifest.allPagesSwept, summaryMarkdown: summaryOf(manifest), manifest };
}

/** What can't be read of one list keeps none of the others out. */
async function keepList(list: PagedList, { reader, archive, isWanted, signal }: {
  reader: ListReader; archive: ServiceArchive; isWanted: (entry: Entry) => boolean; signal: AbortSignal;
}): Promise<BackupManifest["entities"][string]> {
  // While it is read, an entry can move on to the next page.
  const seen = new Set<unknown>();
  // `read` counts what was told, without repeats, and `total` what was kept. Only `read` is held
  // against the expected number: of two quotes with one in range, `read` is 2 and `total` 1, and
  // nothing is missing.
  let [read, total] = [0, 0];
  let expected: number | undefined;
  let problem = "";
  archive.begin(list.name);
  try {
    for await (const page of reader.read(list)) {
      signal.throwIfAborted();
      // `add` gives back the set, which is truthy, so a new id is noted and let through in one
      // step. Entries without an id can't be compared, and all pass.
      const news = page.entries.filter(({ id }) => id === undefined || (!seen.has(id) && seen.add(id)));
      const wanted = news.filter(isWanted);
      // The last argument stays true over pages of which nothing was kept, until the first entry
      // is.
      archive.add(list.name, wanted, total === 0);
      read += news.length;
      total += wanted.length;
      expected = page.total ?? expected;
    }
    problem = expected !== undefined && read < expected ? `Only ${read} of ${expected} were told.` : reader.refused.gapsIn(list.name);
  } catch (error) {
    // These concern the whole run, so `keepAll` has to discard the archive. After any other error,
    // the pages added so far stay, and the list is ended with its problem.
    if (signal.aborted || error instanceof SignInRequired) throw error;
    problem = reasonOf(error);
  }
  archive.end(list.name);
  return { total, ...(expected !== undefined && { expectedUiTotal: expected }), ...(problem && { problem }) };
}

/** Whether anything happened to it in that time. What has no time of its own belongs to every one. */
function isWithin({ createdAt, updatedAt }: Entry, { start, end }: { start: string; end: string }): boolean {
  if (typeof createdAt !== "string") return true;
  // The time from creation to last update has to touch the range: a record of 2023 updated in 2025
  // belongs to 2025, one never updated doesn't. Only the day is compared, so the last day counts
  // in full.
  const last = typeof updatedAt === "string" ? updatedAt : createdAt;
  return createdAt.slice(0, 10) <= end && last.slice(0, 10) >= start;
}

function summaryOf({ allPagesSwept, totalRecordsAcrossAllTables: total, latestDirectory, entities, dateRange, withheldFields, leftOutFields }: BackupManifest): string {
  const lists = Object.entries(entities);
  const time = dateRange ? ` from ${dateRange.start} to ${dateRange.end}` : "";
  // Lines without anything to tell are `false` here, and `filter` takes them out.
  return [
    `${allPagesSwept ? "Saved" : "Not all could be read. Saved"} ${total} records of Jobber${time} in ${latestDirectory}`,
    `Each list stands there as JSON, and as a table of records.sqlite: ${lists.map(([name, { total: count }]) => `${name} ${count}`).join(", ")}.`,
    ...lists.flatMap(([name, { problem }]) => (problem ? `- Incomplete: ${name}. ${problem}` : [])),
    withheldFields.length > 0 && `- Jobber doesn't tell this key: ${withheldFields.join(", ")}.`,
    leftOutFields.length > 0 && `- Not asked for, as it lies too deep or needs more than a key: ${leftOutFields.join(", ")}.`,
    "- Photos and other files are named by their addresses only, and what Jobber's interface doesn't list, such as text messages, isn't there.",
  ].filter(Boolean).join("\n");
}
