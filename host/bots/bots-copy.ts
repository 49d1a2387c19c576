/*
 * Keeps the list of bots in one JSON file and merges what a browser brings into it. A save merges,
 * writes the file, remembers the result and then tells of the news; a load reads the file again.
 */
import { botCopiesSchema, mergeBotCopies, newsOfBots } from "#common/bots/bot-copies.ts";
import type { BotOperations } from "#common/operations/bot-operations.ts";
import { writeFileAtomically } from "../data/atomic-file.ts";
import { readOrSetAside } from "../data/kept-record.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import type { OwnersWindows } from "../windows/owners-windows.ts";

type Operations = Pick<BotOperations, "botMarketSave" | "botMarketLoad">;

/** The records of the owner's bots in one file. Each browser brings its whole list, and gets what others have changed in theirs. */
export function botsCopy(file: string, dataFolder: string, windows?: Pick<OwnersWindows, "tell">): (window?: PageWindow) => Operations {
  const load = () => readOrSetAside<unknown>(file, JSON.parse, { nameForOwner: "The copy of your bots", dataFolder });
  let stored: unknown;

  return (window) => ({
    botMarketSave: async (store) => {
      // The file is read at the first save if no load came before. If either side doesn't fit the
      // schema, there is no merge and the given list is stored as it is.
      const [known, given] = [botCopiesSchema.safeParse((stored ??= load())).data, botCopiesSchema.safeParse(store).data];
      const merged = known && given && mergeBotCopies(known, given);
      writeFileAtomically(file, JSON.stringify(merged ?? store));
      stored = merged ?? store;
      const news = merged && newsOfBots(known, merged);
      if (news) windows?.tell({ channel: "daravor_bots", message: news }, window);
    },
    // This also renews the list that the next save merges with.
    botMarketLoad: async () => (stored = load()),
  });
}
