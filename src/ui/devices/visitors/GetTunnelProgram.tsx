/*
 * Tells the owner how to install cloudflared, and goes on once it is there. The command is picked
 * by the browser's user agent, and the button asks the shell again before it calls onInstalled.
 */
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { CopyButton } from "../../kit/controls/CopyButton.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";

const downloads = "https://github.com/cloudflare/cloudflared/releases/latest";
/**
 * The first pattern that matches wins. On a system without an entry, such as Linux, the command is
 * undefined and only the download link is left.
 */
const commands: readonly [system: RegExp, command: string][] = [
  [/Windows/, "winget install --id Cloudflare.cloudflared"], [/Mac OS/, "brew install cloudflared"],
];

/** How the owner gets the program that opens a public address. The studio finds it without a restart. */
export function GetTunnelProgram({ onInstalled }: { onInstalled: () => Promise<void> }) {
  const [, command] = commands.find(([system]) => system.test(navigator.userAgent)) ?? [];

  async function lookAgain() {
    // Asks the shell directly for the present state. No bridge, no such call or a failed one all
    // end in the toast below.
    const door = await getShellBridge()?.fleetDoorState?.().catch(() => null);
    // Returned, so that lookAgain lasts until onInstalled is done.
    if (door?.tunnel.canOpen) return onInstalled();
    showToast("The studio doesn't find cloudflared on this computer yet.", { tone: "failed" });
  }

  return (
    <>
      <p className="text-soft">
        {"The studio opens one with cloudflared, a free program. "}
        {command ? "This command installs it in a terminal; it can also be " : "It can be "}
        <a href={downloads} target="_blank" rel="noreferrer" className="text-accent hover:underline">downloaded here</a>.
      </p>
      {command && (
        <div className="flex items-center gap-2 rounded-control border border-line bg-raised px-3 py-2">
          <code className="min-w-0 flex-1 font-mono text-label wrap-anywhere">{command}</code>
          <CopyButton getText={() => command} label="Copy the command" />
        </div>
      )}
      <Button className="self-start" onClick={lookAgain}>It is installed: open the address</Button>
    </>
  );
}
