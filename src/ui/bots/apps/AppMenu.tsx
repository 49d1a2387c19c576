/*
 * Draws the button that belongs to an app's address. An overlay gets one that copies the path of
 * its file, an address without a bot gets none, and any other app gets a menu for its pages, its
 * backup and its other places. An effect reads the list of pages and the local-only mark from the
 * bot database and then follows changes to pages. Each action in the menu opens the database
 * itself, and backup and restore tell their outcome in a toast.
 */
import { CloudOff, Copy, DatabaseBackup } from "lucide-react";
import { useEffect, useState } from "react";
import { botIdInAddress, isOverlayAddress } from "#bots/apps/app-address.ts";
import { openBotDatabase } from "#bots/database/open-bot-database.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { copyText } from "#platform/copy-text.ts";
import { isCloudGatewayConnected } from "#settings/brand-config.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { Menu } from "../../kit/overlays/Menu.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { useAppPlaces } from "./use-app-places.ts";

/**
 * Spread into the entries for backup and restore while no cloud is connected, so that they stay
 * visible but can't be chosen.
 */
const noCloud = { hint: "This studio isn't connected to a cloud.", isDisabled: true };

/** What else a bot's app can show, and where its data are. */
export function AppMenu({ url }: { url: string }) {
  const botId = botIdInAddress(url);
  const { workspaceId, others } = useAppPlaces(url);
  const [isLocalOnly, setIsLocalOnly] = useState(false);
  const [otherPages, setOtherPages] = useState<readonly string[]>([]);
  // Stands above the early returns below, as React needs the same hooks in the same order on each
  // render.
  useEffect(() => {
    let stop = () => {};
    let isGone = false;
    void Promise.all([openBotDatabase(), import("#bots/apps/own-page.ts")]).then(([database, { isOfPages, listOtherPages }]) => {
      // The menu is gone or shows another app by now. To go on would set the wrong app's pages and
      // subscribe after the cleanup has run.
      if (isGone) return;
      const look = () => setOtherPages(listOtherPages(database, workspaceId, botId));
      setIsLocalOnly(database.isBotLocalOnly(workspaceId, botId));
      look();
      // Other changes to the database are passed over, so the list is read again only when pages
      // are concerned.
      stop = database.subscribe((change) => isOfPages(change) && look());
    });
    return () => {
      isGone = true;
      stop();
    };
  }, [workspaceId, botId]);
  if (isOverlayAddress(url)) return <IconButton icon={Copy} label="Copy its path for OBS Studio" onClick={() => void copyOverlayPath()} />;
  if (!botId) return null;
  const hasCloud = isCloudGatewayConnected();

  async function keepHere() {
    const database = await openBotDatabase();
    // The new value is the opposite of what the menu shows; the mark in the menu follows once the
    // database has it.
    database.setBotLocalOnly(workspaceId, botId, !isLocalOnly);
    setIsLocalOnly(!isLocalOnly);
  }

  async function backUp() {
    const { backup } = await openBotDatabase();
    const { ok, skippedReason } = await backup.backupSnapshotToCloudR2(workspaceId, true);
    // Comes before the check of ok, so that a backup made just before isn't told as a failure.
    // Below, an ok with any other skippedReason still counts as nothing backed up.
    if (skippedReason === "MANUAL_COOLDOWN_5M") showToast("The last backup is only a few minutes old.");
    else if (!ok || skippedReason) showToast(`Nothing was backed up: ${inWords(skippedReason)}`, { tone: "failed" });
    else showToast("The data of your bots are backed up.", { tone: "done" });
  }

  async function restore() {
    const { backup } = await openBotDatabase();
    const restored = await backup.restoreSnapshotFromCloudR2(workspaceId);
    // An ok with 0 states and 0 records gets its own words. With 0 states and 3 records the sum is
    // 3, and the next branch speaks.
    if (restored.ok && restored.restoredStatesCount + restored.restoredRecordsCount === 0) showToast("The cloud has no backup for this app yet.");
    else if (restored.ok) showToast("What was newer in the backup is here again.", { tone: "done" });
    else showToast(`Nothing was brought back: ${inWords(restored.error)}`, { tone: "failed" });
  }

  return (
    <Menu
      align="end"
      trigger={<IconButton icon={isLocalOnly ? CloudOff : DatabaseBackup} label={isLocalOnly ? "Pages and data of this app, which stay on this device" : "Pages and data of this app"} />}
      entries={[
        ...otherPages.map((title) => ({ label: `Show "${title}"`, onSelect: () => void botManager.openBotWorkspaceUi(botId, { workspaceId, customTitle: title }) })),
        ...(otherPages.length > 0 ? ["line" as const] : []),
        { label: "Keep on this device", hint: "No backup takes them along.", isChecked: isLocalOnly, onSelect: () => void keepHere() },
        "line",
        { label: "Back up now", ...(hasCloud ? {} : noCloud), onSelect: () => void backUp() },
        { label: "Restore the backup", ...(hasCloud ? { hint: "What is newer here stays." } : noCloud), onSelect: () => void restore() },
        ...(others.length > 0 ? ["line" as const, { heading: "This app elsewhere" }] : []),
        ...others.map(({ name, open }) => ({ label: `Show it ${name}`, onSelect: () => void open() })),
      ]}
    />
  );
}

/**
 * Ends the sentence of a failure toast: "HTTP_503" becomes "the cloud answered with the error
 * 503.", "NETWORK_ERROR" gets its own words, and any other reason is shown as it came.
 */
function inWords(reason = ""): string {
  // Without a match, exec gives null and the empty array leaves status undefined. The skipped
  // first item is the whole match.
  const [, status] = /^HTTP_(\d+)$/.exec(reason) ?? [];
  if (status) return `the cloud answered with the error ${status}.`;
  return reason === "NETWORK_ERROR" ? "the cloud can't be reached." : reason;
}

async function copyOverlayPath(): Promise<void> {
  const { filePath } = await botManager.openObsLiveOverlay();
  if (!filePath) return showToast("The overlay couldn't be written to a file, which OBS Studio needs.", { tone: "failed" });
  // The browser may refuse the clipboard. The path then stands in the toast, for the owner to copy
  // by hand.
  try {
    await copyText(filePath);
    showToast("Copied. Add it in OBS Studio as a Browser Source of 1920 × 1080, as a local file.", { tone: "done" });
  } catch {
    showToast(`The browser did not allow copying. The file is ${filePath}`);
  }
}
