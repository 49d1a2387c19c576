/*
 * Counts the vault entries that hold a secret and, from the third on, offers a recovery kit.
 * Dismissing the banner and following it set the same stored flag, so either one ends the
 * reminder.
 */
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { isRecoverySettled } from "../docks/settings/security/recovery-reminder.ts";
import { openSettings } from "../docks/settings/settings-view.ts";
import { Button } from "../kit/controls/Button.tsx";
import { useBrowserAgent } from "../kit/hooks/use-browser-agent.ts";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { Banner } from "../kit/layout/Banner.tsx";

/** Whoever has saved fewer would rather type them again. */
const worthKeeping = 3;

/** Says once that saved passwords end with this computer, unless there is a recovery kit. */
export function RecoveryReminder() {
  const isSettled = useServiceState(isRecoverySettled);
  const count = useBrowserAgent(() => dockedBrowserAgent.vaultEntries.filter(({ hasPassword }) => hasPassword).length);
  // Stays below the hooks, which must run in every render. Without a shell that can export the
  // kit, as in a plain browser, nothing is offered.
  if (isSettled || count < worthKeeping || !getShellBridge()?.exportRecoveryBundle) return null;
  const settle = () => void isRecoverySettled.update(() => true);
  // Settled on the way to the settings, so the banner is gone whether or not a kit is then made.
  const open = () => {
    settle();
    openSettings("security");
  };
  return (
    <Banner tone="neutral" onDismiss={settle} action={<Button size="small" onClick={open}>Make a recovery kit</Button>}>
      {`Your ${count} saved passwords and keys are on this computer only. A recovery kit brings them back if it breaks.`}
    </Banner>
  );
}
