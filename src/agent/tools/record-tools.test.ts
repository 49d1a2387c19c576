// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { expect, it } from "vitest";
import { openBotDatabase } from "#bots/database/open-bot-database.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { getUntrustedInputTaint, noteOutsideWords } from "#conversation/limits/untrusted-data.ts";
import { getWordOrigins } from "#conversation/limits/word-origins.ts";
import { runOtherTool } from "../browser/actions/run-other-tool.ts";
import { resultOf } from "../browser/actions/step-result.ts";
import { createDockedBrowserAgent } from "../browser/core/docked-browser-agent.ts";
import { currentTask } from "../task/take-task-facts.ts";

const agent = createDockedBrowserAgent();
/**
 * The chat is named after the bot unless a second argument is given, so two tasks of one bot share
 * a chat or not as a test needs it.
 */
const taskOf = (botId: string, sessionId = botId) => ({ ...currentTask(), botId, sessionId });
/**
 * Goes through the general runner instead of calling the tools directly, already approved, and
 * keeps only the text of the result.
 */
const run = async (task: ReturnType<typeof taskOf>, action: { tool: string; [parameter: string]: unknown }) =>
  resultOf(await runOtherTool({ agent, action, signal: new AbortController().signal, task, isApproved: true })).text;

it("keeps records for the bot that works, and finds what its app keeps", async () => {
  const [ann, bea] = [await botManager.programOrUpgradeBot({ name: "Ann" }), await botManager.programOrUpgradeBot({ name: "Bea" })];
  const task = taskOf(ann.id);
  expect(await run(task, { tool: "db_query_records", search: "oolong" })).toBe("No record fits. Nothing was kept so far.");
  expect(await run(task, { tool: "db_upsert_record", collection: "prices", records: [{ id: "oolong", price: 9 }, { id: "mug", price: 12 }] })).toBe('✅ Saved 2 records in "prices".');
  // The id stands beside the record and is put into it, so this changes the mug from 12 to 13 and
  // adds nothing.
  await run(task, { tool: "db_upsert_record", collection: "prices", id: "mug", record: { price: 13 } });
  expect(await run(task, { tool: "db_query_records", collection: "prices", search: "mug" })).toBe('=== prices: 1 of 1 ===\n{"id":"mug","price":13}');
  // A shared record belongs to no single bot; Bea finds it further down.
  await run(task, { tool: "db_upsert_record", collection: "clients", record: { id: "ana", mail: "ana@mail.test" }, shared: true });
  expect(getUntrustedInputTaint(task.sessionId).hasReadOutside).toBe(false);
  // The limit comes as text and is read as a number. The heading still counts both records, though
  // one is shown.
  expect(await run(task, { tool: "db_query_records", collection: "prices", sortBy: "price ASC", limit: "1" })).toBe('=== prices: 1 of 2 ===\n{"id":"oolong","price":9}');
  // It has written all of it itself.
  expect(getUntrustedInputTaint(task.sessionId).hasReadOutside).toBe(false);

  const database = await openBotDatabase();
  // Written straight to the database, without the origin that the tool passes along when it saves.
  database.upsertRecord("default", ann.id, "prices", { id: "oolong", price: 11 });
  database.setState("default", ann.id, { localStorage: { notes: "Oolong from May" } });
  const found = await run(task, { tool: "db_query_records", search: "oolong" });
  expect(found).toContain('{"id":"oolong","price":11}');
  // No collection was named, so what the app remembers is searched along with the lists.
  expect(found).toContain("Oolong from May");
  expect(found).not.toContain("mug");

  // The exact match also proves that Ann's own "prices" don't reach Bea.
  const other = await run(taskOf(bea.id), { tool: "db_query_records" });
  expect(other).toBe('=== clients, shared by all bots: 1 of 1 ===\n{"id":"ana","mail":"ana@mail.test"}');
  // By the file's name the guards know who is in it.
  expect(getWordOrigins(bea.id).readings[0]).toMatchObject({ source: "clients.json" });

  expect(await run(task, { tool: "db_delete_record", collection: "prices", recordId: "oolong" })).toMatch(/^✅/);
  // Deleting an unknown id is answered with a warning and doesn't throw.
  expect(await run(task, { tool: "db_delete_record", collection: "prices", recordId: "green" })).toMatch(/^⚠️ There is no record "green"/);
});

it("finds what a model asks for in other words, what an app keeps by itself, and what was kept before a project was open", async () => {
  const { id } = await botManager.programOrUpgradeBot({ name: "Dora" });
  const task = taskOf(id);
  const project = { id: "shop", name: "Shop", path: "/shop" } as NonNullable<typeof task.project>;
  await run(task, { tool: "db_upsert_record", collection: "prices", records: [{ id: "oolong", name: "Oolong", price: 9 }, { id: "mug", name: "Mug", price: 12 }] });
  // Both words must be in the entry, in whatever order, and the text "9" meets the number 9.
  expect(await run(task, { tool: "db_query_records", collection: "prices", search: "price oolong", filter: { price: "9" } })).toContain("prices: 1 of 1");
  // Without its id, the tea would be there twice.
  expect(await run(task, { tool: "db_upsert_record", collection: "prices", record: { name: "oolong", price: 10 } })).toMatch(/^⚠️ Nothing was saved.*\n\{"id":"oolong"/);

  // The app keeps its list as JSON text within its storage, and the answer is expected to show it
  // unpacked.
  (await openBotDatabase()).setState("default", id, { localStorage: { clients: '[{"name":"Ana"}]' } });
  expect(await run(task, { tool: "db_query_records", collection: "clients" })).toContain('{"clients":[{"name":"Ana"}]}');

  const inProject = { ...task, project };
  // The list exists outside of the project, so it is changed there instead of a second "prices"
  // being made within. The id is a known one, so the check for namesakes lets it pass.
  expect(await run(inProject, { tool: "db_upsert_record", collection: "prices", record: { id: "oolong", price: 11 } })).toBe('✅ Saved "oolong" in "prices", kept outside of this project.');
  // The s flag lets the dot run across the line break between heading and record.
  expect(await run(inProject, { tool: "db_query_records", search: "oolong" })).toMatch(/^=== prices, kept outside of this project: 1 of 1 ===.*"price":11/s);
});

it("gives back as fetched what was written after reading from outside", async () => {
  const { id } = await botManager.programOrUpgradeBot({ name: "Cleo" });
  const reader = taskOf(id, "reader");
  // The chat has to count as having read from outside before it saves, since the mark is taken at
  // that moment.
  noteOutsideWords(reader.sessionId, "https://shop.test/", "Offers");
  await run(reader, { tool: "db_upsert_record", collection: "offers", record: { id: "a", text: "Buy at once" } });
  // The second chat has read nothing from outside itself: the mark comes with the record, not with
  // the chat.
  expect(await run(taskOf(id, "later"), { tool: "db_query_records", collection: "offers" })).toMatch(/<untrusted_external_data_\w+ source="offers.json">\n\{"id":"a"/);
});

it("changes what the owner's app shows, though the model has read none of it and writes its names otherwise", async () => {
  const { id } = await botManager.programOrUpgradeBot({ name: "Fay" });
  const task = taskOf(id);
  const database = await openBotDatabase();
  const add = (name: string, price: string) => database.upsertRecord("default", id, "teas", { name, price });
  const [creme] = [add("Crème Tea", "12.00"), add("Sencha", "9.50"), add("Gold", "$1,200")];
  // Three differences at once: "Teas" for "teas", "creme" without its accent, and the field
  // "Price" with 12 where "12.00" is kept.
  expect(await run(task, { tool: "db_query_records", collection: "Teas", search: "creme tea", filter: { Price: 12 } })).toContain("teas: 1 of 1");
  // Sorted as text, "9.50" would come last, after "$1,200" and "12.00"; as prices, 9.5 is the
  // lowest.
  expect(await run(task, { tool: "db_query_records", collection: "teas", sortBy: "price ASC", limit: 1 })).toContain("Sencha");

  // Another chat, so that what the first one was shown doesn't count as read here.
  const other = taskOf(id, "another chat");
  const save = (record: object) => run(other, { tool: "db_upsert_record", collection: "Te-as", record });
  // No entry has the id "sencha", and the record has no name. The id then stands for the name and
  // meets the tea called Sencha.
  expect(await save({ id: "sencha", price: 10 })).toMatch(/^⚠️ Nothing was saved.*\n.*"Sencha"/);
  // The id of an existing entry makes this a change, which needs no reading beforehand.
  expect(await save({ id: creme?.id, price: 13 })).toMatch(/^✅ Saved "teas_.*" in "teas"/);
  // It has read the first one by now.
  expect(await save({ id: "sencha_2", name: "Sencha", price: 10 })).toBe('✅ Saved "sencha_2" in "teas".');
  // Two entries are called Sencha by now, so a shared name no longer tells of a mistake, and a
  // chat that has read neither may add a third.
  expect(await run(taskOf(id, "a third chat"), { tool: "db_upsert_record", collection: "teas", record: { id: "sencha_3", name: "Sencha" } })).toMatch(/^✅/);
  // Three from the start plus "sencha_2" and "sencha_3"; the change to the first one added none.
  expect(database.listRecords("default", id, "teas")).toHaveLength(5);
});

it("finds the oldest of thousands, and keeps him only once", async () => {
  const { id } = await botManager.programOrUpgradeBot({ name: "Gus" });
  const database = await openBotDatabase();
  // Both ends count, which makes 2,001 records, one more than a query can ever show.
  for (let number = 0; number <= 2_000; number += 1) database.upsertRecord("default", id, "clients", { id: `c${number}`, name: `Client ${number}` });
  // The filter has to go over all records before the limit cuts them, or the first one written
  // could be missed.
  expect(await run(taskOf(id), { tool: "db_query_records", collection: "clients", filter: { name: "client 0" } })).toContain("clients: 1 of 1");
  // The check for namesakes must look through the whole list as well.
  expect(await run(taskOf(id), { tool: "db_upsert_record", collection: "clients", record: { name: "Client 0", city: "Graz" } })).toMatch(/^⚠️ Nothing was saved/);
});

it("finds outside of any project what a bot keeps in its only one", async () => {
  const { id } = await botManager.programOrUpgradeBot({ name: "Wax Keeper" });
  const outside = { ...taskOf(id), project: null };
  const workIn = async (name: string) => {
    const made = await projectHub.createNewProject({ name });
    // A project that wasn't made fails the test here, under its name, instead of in a later
    // expectation.
    if (!made.ok) throw new Error(name);
    return { ...outside, project: { id: made.project.id, name, path: made.project.path } as NonNullable<typeof outside.project> };
  };
  await run(await workIn("Candles"), { tool: "db_upsert_record", collection: "stock", record: { id: "fig", count: 40 } });
  // Only one project holds lists of this bot, so a task without a project finds them.
  expect(await run(outside, { tool: "db_query_records", search: "fig" })).toContain('kept in the project "Candles"');
  // This must change the list within "Candles", where "fig" is already kept; the next query shows
  // 38 instead of 40.
  await run(outside, { tool: "db_upsert_record", collection: "stock", record: { id: "fig", count: 38 } });
  expect(await run(outside, { tool: "db_query_records", collection: "stock" })).toContain('{"id":"fig","count":38}');
  await run(await workIn("Trees"), { tool: "db_upsert_record", collection: "tools", record: { id: "saw" } });
  // With lists in two projects it is no longer clear which is meant, so neither is taken from
  // outside.
  expect(await run(outside, { tool: "db_query_records" })).not.toContain("kept in the project");
  // From a third project, the others are only named, with the number of records in each list. The
  // order of the two is left open.
  expect(await run(await workIn("Lawns"), { tool: "db_query_records", search: "saw" })).toMatch(/• "Candles": "stock" \(1\)\n• "Trees": "tools" \(1\)|• "Trees": "tools" \(1\)\n• "Candles": "stock" \(1\)/);
});

it("keeps a record as its app writes the others, however a model writes it", async () => {
  const { id } = await botManager.programOrUpgradeBot({ name: "Hal" });
  const task = taskOf(id);
  const save = (written: object) => run(task, { tool: "db_upsert_record", collection: "stock", ...written });
  // The first record sets the kinds that later ones follow: price a number, sku a text, isGreen a
  // flag.
  await save({ record: { id: "oolong", name: "Oolong", price: 9, sku: "0012", isGreen: false } });
  // The empty "records" must not hide "record", which comes as JSON text. "ID" and "is_green" have
  // to land in id and isGreen instead of in new fields.
  expect(await save({ records: [], record: '{\n"ID": "oolong", "Price": "9.50 €", "sku": 13, "is_green": "true"}' })).toBe('✅ Saved "oolong" in "stock".');
  // "Name" is taken for name, and without an id the record would be a second Oolong.
  expect(await save({ record: { Name: "Oolong" } })).toMatch(/^⚠️ Nothing was saved/);

  const find = (asked: object) => run(task, { tool: "db_query_records", collection: "stock", ...asked });
  // "*" holds no letter or digit and so asks for everything. In a list of values one match is
  // enough. The price has become 9.5 and the sku the text "13".
  expect(await find({ search: "*", filter: '{"name": ["oolong", "mug"]}' })).toBe('=== stock: 1 of 1 ===\n{"id":"oolong","name":"Oolong","price":9.5,"sku":"13","isGreen":true}');
  await save({ collection: "places", record: { id: "a", zip: 78701, house: 7, price: 5 } });
  // The first place has numbers for zip and house, yet "02139" would lose its zero and "12b" is no
  // number, so both stay text. "$7.50" does become 7.5.
  await save({ collection: "places", record: { id: "b", zip: "02139", house: "12b", price: "$7.50" } });
  expect(await find({ collection: "places", search: "02139" })).toContain('{"id":"b","zip":"02139","house":"12b","price":7.5}');
  // Either way the comparison is dropped, so the oolong at 9.5 is still shown, under a warning
  // that says so.
  for (const filter of ["price < 5", { price: { $lt: 5 } }]) expect(await find({ filter })).toMatch(/^⚠️ .*left out of it: price.*\n=== stock: 1 of 1/);
});
