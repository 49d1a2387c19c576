import { CloudOff, DatabaseBackup } from "lucide-react";
import { useEffect, useState } from "react";
import { botIdInAddress } from "#bots/apps/app-address.ts";
import { workspaceOf } from "#bots/apps/workspace-of.ts";
import { openBotDatabase } from "#bots/database/open-bot-database.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { isCloudGatewayConnected } from "#settings/brand-config.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Menu } from "../../kit/overlays/Menu.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";

const noCloud = { hint: "This studio isn't connected to a cloud.", isDisabled: true };

/** Where the data of a bot's app are. */
export function AppMenu({ url }: { url: string }) {
  const botId = botIdInAddress(url);
  const workspaceId = useServiceState(projectHub, () => workspaceOf(botId));
  const [isLocalOnly, setIsLocalOnly] = useState(false);
  useEffect(() => {
    void openBotDatabase().then((database) => setIsLocalOnly(database.isBotLocalOnly(workspaceId, botId)));
  }, [workspaceId, botId]);
  if (!botId) return null;
  const hasCloud = isCloudGatewayConnected();

  async function keepHere() {
    const database = await openBotDatabase();
    database.setBotLocalOnly(workspaceId, botId, !isLocalOnly);
    setIsLocalOnly(!isLocalOnly);
  }

  async function backUp() {
    const { backup } = await openBotDatabase();
    const { ok, skippedReason } = await backup.backupSnapshotToCloudR2(workspaceId, true);
    if (!ok) showToast(`Nothing was backed up: ${skippedReason}`, { tone: "failed" });
    else showToast(skippedReason ? "The last backup is only a few minutes old." : "The data of your bots are backed up.", { tone: "done" });
  }

  async function restore() {
    const { backup } = await openBotDatabase();
    const restored = await backup.restoreSnapshotFromCloudR2(workspaceId);
    if (restored.ok) showToast("What was newer in the backup is here again.", { tone: "done" });
    else showToast(`Nothing was brought back: ${restored.error}`, { tone: "failed" });
  }

  return (
    <Menu
      align="end"
      trigger={<IconButton icon={isLocalOnly ? CloudOff : DatabaseBackup} label={isLocalOnly ? "Data of this app, which stay on this device" : "Data of this app"} />}
      entries={[
        { label: "Keep on this device", hint: "No backup takes them along.", isChecked: isLocalOnly, onSelect: () => void keepHere() },
        "line",
        { label: "Back up now", ...(hasCloud ? {} : noCloud), onSelect: () => void backUp() },
        { label: "Restore the backup", ...(hasCloud ? { hint: "What is newer here stays." } : noCloud), onSelect: () => void restore() },
      ]}
    />
  );
}
