/*
 * Connects this device to the computer, by the secret in the link or by a six-digit code typed in.
 * A secret is tried at once, without a click; if that fails, the form appears with the problem.
 * Both ways run through connect.
 */
import { useEffect, useRef, useState } from "react";
import { pairThisDevice } from "#devices/fleet/pair-this-device.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { Form } from "../../kit/fields/Form.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { nameOfThisDevice } from "./name-of-this-device.ts";

/** Where the picture on the computer's screen leads: connects this phone, and opens the studio. */
export function PairPage({ onSkip }: { onSkip?: () => void }) {
  // Read once, because the effect below takes the fragment out of the address. "#abc" gives "abc",
  // and no fragment gives "", which leads to the form.
  const [secret] = useState(() => location.hash.slice(1));
  const [code, setCode] = useState("");
  const [error, setError] = useState("");
  // Busy from the first render when there is a secret, so the form doesn't flash up before the
  // effect runs.
  const [isBusy, setIsBusy] = useState(secret !== "");
  const hasBegun = useRef(false);

  async function connect(given: string) {
    setIsBusy(true);
    const problem = await pairThisDevice(given, nameOfThisDevice());
    // Replaces the history entry, so that Back doesn't return to the pairing. It stays busy until
    // the page is gone.
    if (!problem) return location.replace("/");
    setError(problem);
    setIsBusy(false);
  }

  useEffect(() => {
    // Each secret is good for one try.
    if (!secret || hasBegun.current) return;
    // Set before the call: React's strict mode runs effects twice in development, and the ref
    // outlives that.
    hasBegun.current = true;
    // Takes the secret out of the address bar and the history entry, so a reload doesn't send it
    // again. Path and query stay.
    history.replaceState(null, "", location.pathname + location.search);
    void connect(secret);
  }, [secret]);

  return (
    <main className="grid h-dvh place-items-center p-6">
      <Form onSubmit={() => connect(code)} className="flex w-full max-w-80 flex-col gap-4">
        <h1 className="text-title font-semibold">{isBusy ? "Connecting…" : `Connect with ${BrandConfig.studioName}`}</h1>
        {!isBusy && (
          <>
            <Field label="Code" hint="On the computer: Settings, Devices, “Connect a device”." error={error}>
              <TextInput value={code} onChange={setCode} inputMode="numeric" placeholder="000000" />
            </Field>
            <Button kind="primary" type="submit" disabled={code.replace(/\D/g, "").length !== 6}>Connect</Button>
            {onSkip && <Button onClick={onSkip}>Use it without a computer</Button>}
            {!isSecureContext && (
              <p className="text-soft">
                This connection isn't encrypted. Others in your network could read along, and the microphone stays off. What the studio keeps on this
                device isn't encrypted either.
              </p>
            )}
          </>
        )}
      </Form>
    </main>
  );
}
