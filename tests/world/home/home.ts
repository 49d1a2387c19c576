import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { fileURLToPath } from "node:url";
import { startHomeAssistant, type HomeAssistant } from "./home-assistant.ts";
import { startLgTelevision, type Television } from "./lg-television.ts";

export interface Home {
  assistant: HomeAssistant;
  television: Television;
  /** Each line is one call of `adb`. */
  adbCalls(): string[];
  /** With them, a host finds the programs of this home. */
  variables: Record<string, string>;
  close(): Promise<void>;
}

/** What answers at the owner's home: his lights and locks, a television, and the programs on his desktop. */
export async function startHome(): Promise<Home> {
  const folder = mkdtempSync(join(tmpdir(), "home-"));
  const log = join(folder, "adb.log");
  const [assistant, television] = await Promise.all([startHomeAssistant(), startLgTelevision()]);
  const programs = fileURLToPath(new URL("programs", import.meta.url));
  return {
    assistant, television,
    variables: { PATH: `${programs}${delimiter}${process.env["PATH"]}`, STUDIO_TEST_LOG: log },
    adbCalls: () => readFileSync(log, "utf8").trim().split("\n"),
    async close() {
      await Promise.all([assistant.close(), television.close()]);
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
