import { rehearsable } from "#common/guards/programs/can-rehearse.ts";
import { projectRoot } from "#common/guards/programs/commands-in.ts";
import type { TriedChange } from "#common/operations/coder-operations.ts";
import { counted } from "#common/text/counted.ts";
import { shorten } from "#common/text/shorten.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { CommandReading } from "./read-command.ts";

const longestTold = 6000;

/** What a command that only handles files does to them, found out in a copy: a line that loses its end, or all that a pattern means. */
export async function findRehearsed({ line, start, files }: CommandReading): Promise<string[]> {
  const command = rehearsable(line.replaceAll(files.folder, projectRoot), start).replaceAll(projectRoot, files.folder);
  const tried = command && (await getShellBridge()?.coderRehearse?.({ cwd: [files.folder, start].filter(Boolean).join("/"), command }).catch(() => null));
  if (!tried || tried.changes.length === 0) return [];
  const what = `tried out in a copy, ${command === line ? "it" : `“${shorten(command, 100)}”`} changes`;
  let room = longestTold;
  const told = tried.changes.map((change) => tellChange(change, command)).filter((text) => (room -= text.length) >= 0);
  const left = tried.more + tried.changes.length - told.length;
  return [[`${what} this:`, ...told, ...(left > 0 ? [`and ${counted(left, "more file")}`] : [])].join("\n")];
}

function tellChange({ path, became, gone = [], come = [], lines: [most, mostCome] = [0, 0], sizes }: TriedChange, command: string): string {
  if (became === "gone") return `${path} is gone`;
  // What the command itself says is known.
  if (became === "new" && come.every((line) => command.includes(line.trim()))) return `${path} is new`;
  if (sizes) return `${path}: ${sizes.map((size) => counted(size, "byte")).join(" → ")}`;
  const list = (sign: string, some: readonly string[], all: number) => [...some.map((line) => `${sign} ${line}`), ...(all > some.length ? [`${sign} … ${all} lines in all`] : [])];
  return [`${path}${became === "new" ? " is new" : ""}:`, ...list("-", gone, most), ...list("+", come, mostCome)].join("\n");
}
