/*
 * Offers one pairing in three ways, as a picture to scan, a link to copy and a code to type, and
 * fits its advice to whether a tunnel stands. The picture and the link carry the whole url; the
 * typed way needs only its front part, because the code is entered by hand. Opening the tunnel
 * reports failures only: success shows when the tunnel prop arrives with a url, and then the hint
 * and the offers go away.
 */
import { QRCodeSVG } from "qrcode.react";
import type { DoorPairing, FleetDoorState } from "#common/operations/fleet-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useCopyFeedback } from "../../kit/controls/use-copy-feedback.ts";
import { Fold } from "../../kit/layout/Fold.tsx";
import { GetTunnelProgram } from "../visitors/GetTunnelProgram.tsx";
import { tellOfFailure } from "./tell-of-failure.ts";

/**
 * Stands there as long as the tunnel has no url.
 */
const plainHint = "Others in this Wi-Fi could read along, and the phone's microphone stays off.";

interface PairingCodeProps {
  pairing: DoorPairing;
  /**
   * Its url tells that a tunnel stands, canOpen that one could be opened from here.
   */
  tunnel: FleetDoorState["tunnel"];
  onCancel: () => void;
}

/** What lets one more device in: a picture for phones, a link, and a code where neither gets through. */
export function PairingCode({ pairing: { url, code }, tunnel, onCancel }: PairingCodeProps) {
  const { hasCopied, copy } = useCopyFeedback();
  // Cuts at the first ? or #, so "host/door?a=1#b" gives "host/door", and a url with neither stays
  // whole. Splitting gives at least one piece, so the default only satisfies the types.
  const [address = ""] = url.split(/[?#]/);
  // Used by the button and again once the tunnel program is installed. Without a bridge there is
  // no step to wait for, and tellOfFailure stays silent.
  const openTunnel = async () => tellOfFailure(getShellBridge()?.fleetSetTunnel?.({ isOpen: true }));
  // A code is shown in two groups, 123456 as "123 456"; an empty one brings the text about wrong
  // codes instead, while the picture stays. The tunnel gives three cases: with a url nothing is
  // offered, with canOpen alone there is a button, and with neither there is the fold that gets
  // the program first.
  return (
    <div className="flex flex-wrap items-center gap-4">
      <QRCodeSVG value={url} size={168} marginSize={2} title="Opens the studio on your phone" className="rounded-control" />
      <div className="flex min-w-52 flex-1 flex-col items-start gap-2">
        <p>{`Scan this with your phone's camera. ${tunnel.url ? "It works from anywhere." : "This picture works at home, in the same network as this computer."}`}</p>
        {code ? (
          <>
            <p className="text-soft">{`On a computer, open ${address} and enter`}</p>
            <p className="font-mono text-title tracking-widest">{`${code.slice(0, 3)} ${code.slice(3)}`}</p>
          </>
        ) : (
          <p className="text-soft">Somebody has typed too many wrong codes. The picture is still good; for another code, cancel and begin anew.</p>
        )}
        <p className="text-soft">Good for one device and five minutes.</p>
        {!tunnel.url && <p className="text-soft">{plainHint}</p>}
        <div className="flex flex-wrap gap-2">
          <Button size="small" onClick={() => copy(url)}>{hasCopied ? "Copied" : "Copy the link"}</Button>
          {tunnel.canOpen && !tunnel.url && <Button size="small" onClick={openTunnel}>Use it away from home too</Button>}
          <Button size="small" onClick={onCancel}>Cancel</Button>
        </div>
        {!tunnel.canOpen && !tunnel.url && (
          <Fold label="Use it away from home too">
            <p className="text-soft">For that, this computer needs an address that is reached from anywhere. The way there is encrypted.</p>
            <GetTunnelProgram onInstalled={openTunnel} />
          </Fold>
        )}
      </div>
    </div>
  );
}
