import { afterAll, vi } from "vitest";

/** On a busy machine, what a test waits for takes longer than the usual second. */
const longestWaitMs = 20_000;

const { waitFor, waitUntil } = vi;
const patient = <Options extends object>(options: number | Options = {} as Options) =>
  typeof options === "number" ? options : { timeout: longestWaitMs, ...options };

vi.waitFor = (check, options) => waitFor(check, patient(options));
vi.waitUntil = (check, options) => waitUntil(check, patient(options));

// What a test has begun to load would otherwise arrive when its file has ended.
afterAll(() => vi.dynamicImportSettled());
