/*
 * Checks how well a model reads what owners write, against sentences whose meaning is known. Each
 * sentence goes through readMessage with a function that stands for the model: one that prints the
 * question, one that plays answers from a file, or a real one chosen by the key in the
 * environment. readAll compares each reading with what was wanted, and report prints a table by
 * field, then the messages that were misread. To use a file, print the questions first, then write
 * one answer a line under the same ids.
 */
import { readFileSync } from "node:fs";
import type { AskModel } from "#conversation/intent/classify-task-intent.ts";
import { readMessage } from "#conversation/reading/read-message.ts";
import { noteFollowed } from "#conversation/reading/unread-messages.ts";
import { nothingSaid, type Reading } from "#conversation/reading/reading.ts";
import type { ProviderId } from "#settings/app-settings.ts";
import { loadSettings, saveSettings } from "#settings/settings-store.ts";
import { quickModel } from "#turn/routing/ready-model.ts";
import { fields, meaning, misread, type Field } from "../tests/world/readings/misread.ts";
import { ownersSentences, type OwnersSentence } from "../tests/world/readings/owners-sentences.ts";

interface Result {
  kind: string;
  sentence: OwnersSentence;
  reading: Reading;
  wrong: Field[];
}

/**
 * The order counts: the first of these keys that is set decides the provider.
 */
const keyNames: readonly (readonly [ProviderId, string])[] = [
  ["gemini_byok", "GEMINI_API_KEY"], ["groq", "GROQ_API_KEY"], ["openai", "OPENAI_API_KEY"], ["openrouter", "OPENROUTER_API_KEY"], ["deepseek", "DEEPSEEK_API_KEY"], ["claude", "ANTHROPIC_API_KEY"],
];
const atOnce = 4;
/**
 * Ids run from 1 through all kinds. Files of answers refer to them, so a sentence added or moved
 * before others makes older files answer the wrong ones.
 */
const sentences = Object.entries(ownersSentences).flatMap(([kind, rows]) => rows.map((sentence) => ({ kind, sentence })))
  .map((row, index) => ({ ...row, id: index + 1 }));

/** With the studio's own question, time limit and parser. */
async function read(id: number, [ownersWords, atWork, , { asks = "" } = {}]: OwnersSentence, ask: AskModel): Promise<Reading> {
  // The id doubles as the chat's, so no two sentences share a chat.
  const reading = readMessage({ chatId: `${id}`, ownersWords, atWork, asks }, ask);
  noteFollowed(reading);
  return reading;
}

async function printQuestions(): Promise<void> {
  for (const { id, sentence } of sentences) {
    // Prints the question in place of asking it and gives null, as a model without an answer
    // would. The system prompt is printed with the first question only, to keep the output short.
    await read(id, sentence, async ({ systemPrompt: system, userPrompt: user }) => {
      console.log(JSON.stringify(id === 1 ? { id, system, user } : { id, user }));
      return null;
    });
  }
}

/** Each line: {"id": 1, "answer": {…}} */
function playedModel(path: string): (id: number) => AskModel {
  const lines = readFileSync(path, "utf8").split("\n").filter((line) => line.trim() !== "");
  const answers = new Map(lines.map((line) => {
    const { id, answer } = JSON.parse(line) as { id: number; answer: unknown };
    // Back to text, as a model's reply would be, so that the studio's parser gets its share of the
    // test. Of two lines with one id, the later counts.
    return [id, JSON.stringify(answer)];
  }));
  return (id) => async () => answers.get(id) ?? null;
}

/** The one that answers an owner with this key. */
async function modelFor(provider: ProviderId, apiKey: string): Promise<AskModel | undefined> {
  const { providers, ...settings } = loadSettings();
  // Writes the key and provider into the saved settings, because quickModel is given the settings
  // as they are loaded again.
  await saveSettings({ ...settings, activeProvider: provider, activeModel: "", providers: { ...providers, [provider]: { ...providers[provider], apiKey } } });
  return quickModel(loadSettings());
}

async function readAll(modelOf: (id: number) => AskModel | undefined): Promise<void> {
  const results: Result[] = [];
  let unanswered = 0;
  // One iterator for all readers: whoever is done takes the next sentence, so none is read twice
  // and a slow answer holds up only its own reader.
  const queue = sentences.values();
  const readOn = async () => {
    for (const { id, kind, sentence } of queue) {
      let isAnswered = false;
      const reading = await read(id, sentence, async (question) => {
        // No model and no reply both end as null and count as unanswered; the reading that results
        // is still compared.
        const reply = await modelOf(id)?.(question) ?? null;
        isAnswered = reply !== null;
        return reply;
      });
      unanswered += Number(!isAnswered);
      // Placed by id, as answers come in any order, and the report should keep that of the
      // sentences.
      results[id - 1] = { kind, sentence, reading, wrong: misread(sentence, reading) };
    }
  };
  await Promise.all(Array.from({ length: atOnce }, readOn));
  report(results, unanswered);
}

function report(results: readonly Result[], unanswered: number): void {
  // Tells two faults apart: a field that was said but read wrongly, and one that was not said but
  // filled in. With 10 that say it, 8 of them right, and 5 that don't, 4 of them right, the row is
  // 10, 8, 5, 1.
  const rows = fields.map((field) => {
    const isRight = ({ wrong }: Result) => !wrong.includes(field);
    const said = results.filter(({ sentence: [, , says] }) => meaning(says, field) !== "");
    const unsaid = results.filter((result) => !said.includes(result));
    return [said.length, said.filter(isRight).length, unsaid.length, unsaid.length - unsaid.filter(isRight).length];
  });
  const all = [0, 1, 2, 3].map((column) => rows.reduce((sum, row) => sum + (row[column] ?? 0), 0));
  console.log("| field | said in | of these found | not said in | false alarms |\n|---|---|---|---|---|");
  // The row of totals comes after the last field, where no name is found, and so is called "all".
  for (const [index, row] of [...rows, all].entries()) console.log(`| ${[fields[index] ?? "all", ...row].join(" | ")} |`);

  const wholly = (some: readonly Result[]) => `${some.filter(({ wrong }) => wrong.length === 0).length} of ${some.length}`;
  const byKind = Object.keys(ownersSentences).map((kind) => `${kind} ${wholly(results.filter((result) => result.kind === kind))}`);
  console.log(`\nMessages right in every field: ${wholly(results)} (${byKind.join(", ")}).${unanswered > 0 ? ` Without an answer: ${unanswered}.` : ""}\n`);
  for (const { sentence: [message, , says], reading, wrong } of results) {
    // A field the sentence leaves out is wanted as nothingSaid has it.
    const faults = wrong.map((field) => `${field}: wanted ${JSON.stringify(says[field] ?? nothingSaid[field])}, got ${JSON.stringify(reading[field])}`);
    if (faults.length > 0) console.log(`${message}\n     ${faults.join("; ")}`);
  }
}

const [wanted = ""] = process.argv.slice(2);
/**
 * An unset or empty variable is passed over. Without any key the provider stays undefined, and the
 * last branch tells what is needed.
 */
const [provider, keyName = ""] = keyNames.find(([, name]) => process.env[name]) ?? [];
if (wanted === "--questions") await printQuestions();
else if (wanted) await readAll(playedModel(wanted));
else if (provider) {
  const model = await modelFor(provider, process.env[keyName] ?? "");
  await readAll(() => model);
} else console.log(`This asks a real model, and needs its key in ${keyNames.map(([, name]) => name).join(" or ")}, or a file of answers to what --questions prints.`);
// Time limits and the studio's own watches would keep it running.
process.exit();
