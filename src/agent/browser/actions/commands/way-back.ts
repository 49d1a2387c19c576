import { someNames } from "#common/text/some-names.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { rarestFirst } from "./rarest-first.ts";

const mostShown = 30;

/** Files of the project that go, and those apart that a click brings back: asked for them, the host has just copied what git doesn't keep. */
export async function tellGone(what: string, names: readonly string[], project: string): Promise<string[]> {
  const files = [...new Set(names)];
  const found = files.length > 0 ? await getShellBridge()?.changeFindKept?.({ cwd: project, files }).catch(() => null) : null;
  const kept = new Set(found?.ok ? found.kept : []);
  const tell = (sentence: string, some: readonly string[]) => (some.length > 0 ? [`${sentence}: ${someNames(rarestFirst(some), mostShown)}`] : []);
  return [
    ...tell(what, files.filter((path) => !kept.has(path))),
    ...tell("what goes, and comes back with one click on “Take back”, for the studio has just copied it", files.filter((path) => kept.has(path))),
  ];
}
