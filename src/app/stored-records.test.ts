// @vitest-environment happy-dom
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { beforeAll, beforeEach, expect, it, vi } from "vitest";
import type { z } from "zod";
import { unreadIn } from "#common/stored/entries.ts";
import type * as StoredLists from "#platform/storage/stored-list.ts";
import { StoredText } from "#platform/storage/stored-text.ts";
import type * as StoredTexts from "#platform/storage/stored-text.ts";
import { normalizeProjectRecord } from "#projects/hub/project-records.ts";
import { readSettings } from "#settings/read-settings.ts";
import type { StoredFields } from "#settings/stored-fields.ts";

/**
 * Checks that samples of stored data can still be read with the schemas that the program has now.
 * Mocks of the two storage modules note keys and schemas in `program` while `beforeAll` loads the
 * files that make records. The tests then look up a sample's schema by its key, write the sample
 * to one fixed place and read it back, taking console warnings as complaints. Samples are known
 * when the tests are listed, but schemas only after `beforeAll`, so only the body of a test can
 * use a schema.
 */
interface Sample {
  key: string;
  stored: unknown;
  /** It has today's form. */
  isNewest: boolean;
}

/** By key, what was stored at some time; of a list, items. The last one has today's form. */
const files = import.meta.glob<Record<string, unknown[]>>("./stored-samples/*.json", { eager: true, import: "default" });
/**
 * The order within a key counts: three items give three samples with `isNewest` false, false and
 * true.
 */
const samples = Object.values(files).flatMap((file) => Object.entries(file)).flatMap(([key, all]) =>
  all.map((stored, index): Sample => ({ key, stored, isNewest: index === all.length - 1 })));

const advice = 'What owners have stored can\'t be read any more. "A stored record" in CONTRIBUTING.md says what to do.';
const place = "sample";
/** No version has ever stored it as an entry. */
const stranger = 7;
/** What reads further in what came from the store. */
const readOn: Record<string, (stored: never) => unknown> = {
  vyra_bot_settings_v1: (fields: StoredFields) => readSettings(fields, {}),
  daravor_project_hub_v1: normalizeProjectRecord,
};

/**
 * Vitest moves the `vi.mock` calls above the imports, so what their factories use has to be
 * hoisted as well.
 */
const program = vi.hoisted(() => {
  const records = new Map<string, z.ZodType>();
  const listKeys = new Set<string>();
  /** By file, the places that make them. */
  const makers = new Map<string, Set<string>>();
  return {
    records, listKeys, makers,
    note(key: string, schema: z.ZodType): void {
      records.set(key, schema);
      // Takes the first stack frame under `src` that is neither in the storage folder nor in this
      // test: `/src/bots/a.ts?v=1:12:5` gives the file `bots/a.ts` and the place `12:5`.
      const [, file = "", place = ""] = /\/src\/((?!platform\/storage\/|app\/stored-records)[^\s:?]+)[^\s:]*:([\d:]+)/.exec(new Error().stack ?? "") ?? [];
      // A call that runs several times has one place and counts once, as it does in the text that
      // `countMade` searches.
      makers.set(file, new Set([...(makers.get(file) ?? []), place]));
    },
  };
});

vi.mock("#platform/storage/stored-list.ts", async (load) => {
  const { storedList } = await load<typeof StoredLists>();
  return {
    storedList<Item extends object>(options: Parameters<typeof storedList<Item>>[0]) {
      program.listKeys.add(options.key);
      program.note(options.key, options.schema);
      return storedList(options);
    },
  };
});
vi.mock("#platform/storage/stored-text.ts", async (load) => {
  const { StoredText } = await load<typeof StoredTexts>();
  return {
    StoredText: class<Value> extends StoredText<Value> {
      constructor(key: string, schema: z.ZodType<Value>) {
        super(key, schema);
        if (!key.includes("/")) program.note(key, schema);
      }
    },
  };
});

const modules = import.meta.glob(["../**/*.{ts,tsx}", "!../**/*.test.{ts,tsx}", "!../platform/storage/*"]);
const makers = Object.keys(modules).filter(countMade);

function countMade(file: string): number {
  const text = readFileSync(join(import.meta.dirname, file), "utf8");
  return text.match(/\bstored(?:List|Record)(?:<.*>)?\(|new StoredText\(/g)?.length ?? 0;
}

beforeAll(async () => {
  for (const file of makers) await modules[file]?.();
}, 120_000);

beforeEach(() => {
  localStorage.clear();
  vi.spyOn(console, "warn").mockImplementation(() => {});
});

// Has to run before the tests that call `read`: the `StoredText` made there is the mocked one too,
// and notes `sample` among the program's own keys.
it("has a sample of everything that the program stores", () => {
  const late = makers.filter((file) => countMade(file) !== program.makers.get(file.slice(3))?.size);
  expect(late, "Make a stored record when its file loads: otherwise this test doesn't see it.").toEqual([]);
  const known = new Set(samples.map(({ key }) => key));
  const missing = [...program.records.keys()].filter((key) => !known.has(key));
  expect(missing, "Add what is stored there to src/app/stored-samples/, as it stands in the store.").toEqual([]);
});

it.each(samples)("still reads $key", ({ key, stored, isNewest }) => {
  const { value, complaints } = read(key, stored);
  expect(complaints, advice).toEqual([]);
  // `toMatchObject` takes no bare text or number, hence the object around both. Fields that
  // reading adds do no harm.
  if (isNewest) expect({ value }, advice).toMatchObject({ value: stored });
  expect(read(key, value).value, "A step must leave alone what has its form already.").toEqual(value);
});

// An item of a list has a key of its own, and stands or falls alone.
const records = samples.flatMap(({ key, stored, isNewest }) => (isNewest && isFilled(stored) ? [{ key, stored }] : []));
it.each(records)("reads $key beside what it can't read, and leaves that there", ({ key, stored }) => {
  // `listKeys` is still empty when `it.each` gets its cases, so the filter above couldn't leave
  // lists out.
  if (program.listKeys.has(key)) return;
  const { text, value } = read(key, withStrangers(stored));
  expect(value, "Read its lists with `entriesOf`, and what stands under names with `entriesByName`.").toMatchObject(read(key, stored).value as object);
  // The read for comparison has just put the plain sample in the same place, so strangers found
  // below must have come through `text`. The clone shows that this doesn't hang on writing back
  // the very same objects.
  text.write(structuredClone(text.value));
  const lists = listsIn(JSON.parse(localStorage.getItem(place) ?? ""));
  expect(lists.filter((list) => !list.includes(stranger))).toEqual([]);
});

function read(key: string, stored: unknown) {
  localStorage.setItem(place, JSON.stringify(stored));
  vi.mocked(console.warn).mockClear();
  const text = new StoredText(place, program.records.get(key) as z.ZodType);
  text.reread();
  const complaints = vi.mocked(console.warn).mock.calls.flat();
  const value = readOn[key]?.(text.value as never);
  return value ? { text, value, complaints: [...complaints, ...unreadIn(value)] } : { text, value: text.value, complaints };
}

/**
 * `{ tabs: [1], open: { a: 1 } }` becomes `{ tabs: [1, 7], open: { a: 1, stranger: 7 }, stranger:
 * 7 }`. Nothing deeper is touched.
 */
function withStrangers(stored: object, depth = 0): object {
  if (Array.isArray(stored)) return [...stored, stranger];
  const fields = Object.entries(stored).map(([name, field]) => [name, isFilled(field) && depth === 0 ? withStrangers(field, 1) : field]);
  return { ...Object.fromEntries(fields), stranger };
}

function listsIn(stored: object): unknown[][] {
  return [stored, ...Object.values(stored)].filter((part) => Array.isArray(part));
}

function isFilled(value: unknown): value is object {
  return typeof value === "object" && value !== null;
}
