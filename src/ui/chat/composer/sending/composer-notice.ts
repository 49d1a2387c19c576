import { observable } from "#platform/state/observable.ts";
import { runSlashCommand } from "../suggestions/slash-commands.ts";

/** What the last command did; "" for nothing to say. */
export const composerNotice = observable<string>("");

export async function runCommandHere(name: string): Promise<void> {
  // Some take a while.
  composerNotice.update(`⏳ Running /${name}…`);
  const { noticeText } = await runSlashCommand(name);
  composerNotice.update(noticeText);
}

export function dismissNotice(): void {
  composerNotice.update("");
}
