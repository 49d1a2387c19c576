import { bringingOf } from "#common/guards/programs/brings-files.ts";
import { inPlace } from "#common/guards/programs/commands-in.ts";
import { isFreeCommand } from "#common/guards/programs/free-commands.ts";
import { callsServers } from "#common/guards/programs/reaching-lines.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { onlyChecks } from "../commands/known-checks.ts";
import { onlyHandlesFiles } from "../commands/loaded-files.ts";
import { projectOfStep } from "../commands/project-of-step.ts";
import { readingOf, type CommandReading } from "../commands/read-command.ts";
import { findWays, runsFetchingFile, type Following } from "../others-code/coming-files.ts";
import { changesBeside, nameOfCommand, noteUnseenChange, type UnseenChange } from "./unseen-changes.ts";

/** To be called before a step runs. Gives what notes afterwards that a command has brought something from others, or made something of what had come before. */
export async function followArrivals(step: Following): Promise<((changed: readonly string[] | null) => void) | null> {
  const project = step.isOwners || isFreeCommand(actionText(step.action, "command")) ? null : (projectOfStep(step) ?? step.task.project);
  const reading = project ? await readingOf(step) : null;
  // A look has found of tests and builds that they do no harm.
  if (!project || !reading?.line || onlyChecks(reading)) return null;
  const commands = [...reading.own, ...reading.called];
  // In a script, an unknown name is often one of its own functions.
  const coming = [...reading.own.flatMap((command) => bringingOf(command) ?? []), ...reading.called.flatMap((command) => bringingOf(command) ?? []).filter(({ from }) => from !== "unknown")];
  if (runsFetchingFile({ own: commands, run: reading.run })) coming.push({ from: "unknown" });
  const ways = await findWays(coming, reading.line, project);
  const source = ways.length > 0 ? undefined : await findHandedOn(step, reading);
  if (ways.length === 0 && !source) return null;
  const goesElsewhere = coming.some((one) => one.from === "outside" && one.isElsewhere);
  const by = await nameOfCommand(step);
  const mayOnlyMake = ways.every(({ from }) => from === "unknown") && !reading.run.some(({ text }) => callsServers(text));
  const origin = source ? source.origin || source.id : mayOnlyMake ? by : "";
  return (changed) => {
    if (changed?.length === 0 && !goesElsewhere) return;
    noteUnseenChange({
      files: (changed ?? []).map((file) => `${reading.files.folder}/${file}`), chatId: step.task.sessionId, by,
      from: source?.from ?? [...new Set(ways.map(({ way }) => way))].join(" and "), origin,
    });
  };
}

/** "mv inbox/orders.csv data". What a program reads, nobody knows, but only this chat's work is likely to be about what came in it. */
async function findHandedOn(step: Following, reading: CommandReading): Promise<UnseenChange | undefined> {
  const known = (await changesBeside(step)).filter(({ from, countsFor }) => from !== "" && countsFor === "");
  if (!onlyHandlesFiles(reading)) return known.findLast(({ chatId }) => chatId === step.task.sessionId);
  const named = [...reading.own, ...reading.called].flatMap(({ folder, words, reads = "" }) => [...words.slice(1), reads].filter(Boolean).map((word) => inPlace(folder, word.replace(/[*?[{$].*$/, ""))));
  const places = named.map((path) => [reading.files.folder, path].filter(Boolean).join("/"));
  return known.findLast(({ files }) => files.some((file) => places.some((place) => file.startsWith(place))));
}
