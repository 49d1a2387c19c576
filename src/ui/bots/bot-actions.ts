/*
 * Builds the menu for one bot out of its record: the fields decide which entries are there and how
 * they read. What needs a dialog is handed to the caller through `onDialog`, and the rest is done
 * at once. Most of that goes through `laterBotManager`, which imports the bot manager on its own,
 * so the menu can be shown without it. Sealing a bot ends in a download and a toast.
 */
import { Download, ListChecks, MonitorUp, PackageOpen, PinOff, RefreshCw, Smile, RotateCcw, SquareArrowOutUpRight, Trash2 } from "lucide-react";
import { isOwnBot, type BotRecord } from "#bots/manager/bot-records.ts";
import { isCloudGatewayConnected } from "#settings/brand-config.ts";
import { downloadText } from "../kit/download-text.ts";
import type { MenuEntry } from "../kit/overlays/menu-entries.tsx";
import { showToast } from "../kit/overlays/show-toast.ts";
import { laterBotManager } from "./later-bot-manager.ts";
import { openBotWorkspacePopout } from "./popout/bot-workspace-popout.ts";

/** The last one asks before the bot goes or starts anew. */
export type BotDialog = "duties" | "studio" | "removal";

/** What the owner can do with a bot, wherever he meets it. The caller shows the dialogs. */
export function botActions(bot: BotRecord, onDialog: (dialog: BotDialog) => void): MenuEntry[] {
  const { id, name, hasMarketUpdate, pinnedToSidebar, allowSystemExecution, sealedDaravorBase64, isOfficial, isSelfProgrammed } = bot;
  // An entry that doesn't apply is spread from an empty array, so it leaves no gap. An official
  // bot that is neither pinned nor sealed, with no update and no gateway, gets five entries, the
  // line, and then the one to delete or reset it.
  return [
    { label: "Open in a window of its own", icon: SquareArrowOutUpRight, onSelect: () => openBotWorkspacePopout(id) },
    { label: "What it does…", icon: ListChecks, onSelect: () => onDialog("duties") },
    { label: "Face and voice…", icon: Smile, onSelect: () => onDialog("studio") },
    { label: "Open its app", icon: PackageOpen, onSelect: () => void laterBotManager.use((manager) => manager.openBotWorkspaceUi(id)) },
    // The studio's own always may.
    ...(isOfficial ? [] : [{
      label: "May run programs and sign in by itself", icon: MonitorUp, isChecked: allowSystemExecution === true,
      // The new value is the opposite of what the record said when the menu was built. A bot that
      // has never been given the right has it undefined, which shows as unchecked and turns to
      // true.
      onSelect: () => void laterBotManager.use((manager) => manager.setBotSystemExecution(id, !allowSystemExecution)),
    }]),
    ...(hasMarketUpdate || (isCloudGatewayConnected() && !isSelfProgrammed) ? [{
      label: hasMarketUpdate ? "Update it" : "Look for an update", icon: RefreshCw,
      // A known update is offered even without a gateway. Otherwise there is something to look for
      // only with a gateway, and only for a bot that isn't self-programmed.
      onSelect: () => void laterBotManager.use((manager) => manager.refreshBotFromMarket(id).then(({ summary }) => showToast(summary))),
    }] : []),
    ...(sealedDaravorBase64 ? [] : [{ label: "Seal it for another computer", icon: Download, onSelect: () => void saveSealed(id) }]),
    "line",
    ...(pinnedToSidebar ? [{ label: "Take it off the list", icon: PinOff, onSelect: () => void laterBotManager.use((manager) => manager.undockBotFromSidebar(id)) }] : []),
    isOwnBot(bot)
      ? { label: `Delete ${name}…`, icon: Trash2, isDangerous: true, onSelect: () => onDialog("removal") }
      : { label: `Reset ${name}…`, icon: RotateCcw, isDangerous: true, onSelect: () => onDialog("removal") },
  ];
}

async function saveSealed(botId: string): Promise<void> {
  const sealed = await laterBotManager.use((manager) => manager.exportBotAsSealedDaravor(botId));
  // Nothing is downloaded when the export fails; the toast gives the reason instead.
  if (!sealed.ok) return showToast(sealed.error);
  // The sealed bot is saved as base64 text, which is why "Open a sealed bot" in the list of bots
  // reads such a file with `text()`.
  downloadText(sealed.fileName, sealed.sealedBase64);
  showToast(`Saved ${sealed.fileName}. The other computer needs your key of sealed bots, from the settings.`);
}
