import { laterPart } from "#platform/later-part.ts";
import { observable } from "#platform/state/observable.ts";

const commands = laterPart(() => import("../suggestions/slash-commands.ts"));

/** What the last command did; "" for nothing to say. */
export const composerNotice = observable<string>("");

export async function runCommandHere(name: string): Promise<void> {
  // Some take a while.
  composerNotice.update(`⏳ Running /${name}…`);
  const { noticeText } = await commands.use(({ runSlashCommand }) => runSlashCommand(name));
  composerNotice.update(noticeText);
}

export function dismissNotice(): void {
  composerNotice.update("");
}
