import { QRCodeSVG } from "qrcode.react";
import { useState } from "react";
import { getPhoneBridge } from "#platform/phone/phone-bridge.ts";
import { missionControlService } from "#workbench/mission/mission-control-service.ts";
import { openSettings } from "../../settings/settings-view.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { Form } from "../../../kit/fields/Form.tsx";
import { TextInput } from "../../../kit/fields/TextInput.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { Fold } from "../../../kit/layout/Fold.tsx";

const remoteStatus = { getState: missionControlService.getRemoteStatus, subscribe: missionControlService.subscribeRemoteStatus };

/** What the owner's phone is good for, and the relay of whoever has one. */
export function PhonePairing() {
  const { pairUrl } = useServiceState(remoteStatus);
  const [relay, setRelay] = useState("");
  const [error, setError] = useState<string | null>(null);
  if (getPhoneBridge()) return null;

  const change = async (url: string) => setError(await missionControlService.setRelay(url));
  return (
    <Fold label="Your phone">
      <div className="flex flex-col items-start gap-3">
        <p className="text-soft">On a connected phone you see how far the work here is, say yes or no to steps and plans, and look at your page before it goes live.</p>
        <Button size="small" onClick={() => openSettings("devices")}>Connect a phone</Button>
        {pairUrl ? (
          <div className="flex flex-wrap items-center gap-4">
            <QRCodeSVG value={pairUrl} size={148} marginSize={2} title="Pairing link for the phone" className="rounded-control" />
            <div className="flex min-w-40 flex-1 flex-col items-start gap-2">
              <p className="text-soft">A connected phone that has the studio open in its companion app registers there by itself. Other apps read this picture. This studio itself sends the relay nothing.</p>
              <Button size="small" onClick={() => change("")}>End the pairing</Button>
            </div>
          </div>
        ) : (
          <Form onSubmit={() => change(relay)} className="flex items-end gap-2 self-stretch">
            <div className="min-w-0 flex-1">
              <Field label="Address of your relay" hint="Only for a companion app with a relay of its own: the app registers there. This studio itself sends the relay nothing." error={error}>
                <TextInput value={relay} onChange={setRelay} placeholder="https://" inputMode="url" />
              </Field>
            </div>
            <Button type="submit" disabled={!relay.trim()}>Pair</Button>
          </Form>
        )}
      </div>
    </Fold>
  );
}
