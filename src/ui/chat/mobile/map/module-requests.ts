import { oneLine } from "#common/text/one-line.ts";
import type { AtlasModuleCard } from "#workbench/atlas/atlas-modules.ts";
import type { SendPanelPrompt } from "../../../docks/app/send-panel-prompt.ts";

/** What the buttons of a place ask the chat for. Its name and address are the project's, not the owner's words. */
export function moduleRequests(send: SendPanelPrompt) {
  const placeOf = ({ title, route }: AtlasModuleCard) => `"${oneLine(title)}" (${oneLine(route)}).`;
  return {
    runQa: (card: AtlasModuleCard) =>
      send(`Run Mode 2 QA on ${placeOf(card)}`, { ownersWords: "Run Mode 2 QA on this place of the app.", label: `Run QA: ${oneLine(card.title)}` }),
    planNextStep: (card: AtlasModuleCard) =>
      send(`Review and plan the next implementation step for ${placeOf(card)}`, {
        ownersWords: "Review and plan the next implementation step for this place of the app.", label: `Next step: ${oneLine(card.title)}`,
      }),
  };
}
