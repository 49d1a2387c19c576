/*
 * Lets the owner choose the address of the knowledge exchange, tells what is sent there, and shows
 * whether it answers. A typed address is checked, stored and then tried with `meetExchange`; the
 * line below follows the state of `hiveBreaker`. When the section opens, the exchange is probed
 * only if nothing is known of it yet. While only local models are allowed, a fixed note replaces
 * that line.
 */
import { useEffect, useState } from "react";
import { chooseHiveAddress, chosenHiveAddress, readHiveAddress, standInAddress } from "#knowledge/hive/hive-address.ts";
import { meetExchange } from "#knowledge/hive/hive-bootstrap.ts";
import { hiveBreaker } from "#knowledge/hive/hive-breaker.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { Field } from "../../../kit/fields/Field.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { StatusLine } from "../../../kit/layout/StatusLine.tsx";
import { SavedText } from "../SavedText.tsx";
import { SettingsSection } from "../SettingsSection.tsx";

/**
 * May be empty. Then the hint changes its meaning from "the usual one" to "share and fetch
 * nothing", and no state is shown until an address is chosen.
 */
const usualAddress = BrandConfig.activeCloudGatewayUrl;

/** Where installations tell each other how websites work. */
export function ExchangeSection() {
  const isPrivate = useServiceState(currentSettings, isLocalOnly);
  const [address, setAddress] = useState(chosenHiveAddress);
  const [error, setError] = useState<string | null>(null);
  // Starts from the same test as the effect below, so that "Asking" stands there from the first
  // render and nothing else flashes up before it.
  const [isAsking, setIsAsking] = useState(hasHeardNothing);
  useEffect(() => {
    // `Promise.resolve` takes both outcomes, a plain `false` when there is nothing to ask and the
    // probe's promise otherwise, so one `then` ends the asking.
    void Promise.resolve(hasHeardNothing() && hiveBreaker.probeHealthNow()).then(() => setIsAsking(false));
  }, []);

  async function save(typed: string) {
    const next = readHiveAddress(typed);
    // Only text that can't be read is an error. An empty field passes, since it is a choice of its
    // own.
    if (typed && !next) return setError("This needs an address that begins with https://.");
    // Leaves before the setters below, so the address shown stays the one from before when storing
    // fails.
    if (!chooseHiveAddress(next)) return setError("The browser could not store the address.");
    setError(null);
    setAddress(next);
    // Set before the call, since `ExchangeState` puts asking ahead of what the breaker last knew,
    // which may concern the old address.
    setIsAsking(true);
    await meetExchange();
    setIsAsking(false);
  }

  return (
    <SettingsSection
      title="Knowledge exchange"
      hint="Installations tell each other here how websites work, so that yours knows ways that others have found."
    >
      <Field label="Address of the exchange" error={error} hint={addressHint()}>
        <SavedText value={address} placeholder={usualAddress || "https://"} inputMode="url" onSave={(typed) => void save(typed)} />
      </Field>
      <div className="flex flex-col gap-1 text-soft">
        <p>It gets:</p>
        <ul className="list-disc pl-5">
          <li>the websites that you work on, the steps that led to a goal there, and which models found them</li>
          <li>what a task is about, in everyday words such as “export invoices”</li>
          <li>your account's e-mail address and a number for this installation</li>
        </ul>
        <p>It never gets what you write or type, nor the names of your customers.</p>
      </div>
      {isPrivate ? (
        <StatusLine>Nothing is shared or fetched while only local models are allowed.</StatusLine>
      ) : (
        (address || usualAddress) && <ExchangeState isAsking={isAsking} />
      )}
    </SettingsSection>
  );
}

/** Only the main window calls the exchange by itself. */
function hasHeardNothing(): boolean {
  // False after one good answer, and also while the breaker is offline: a silence that is already
  // known isn't probed again on opening.
  return !hiveBreaker.isOffline() && hiveBreaker.getState().lastHealthOkAt === null;
}

function ExchangeState({ isAsking }: { isAsking: boolean }) {
  const { mode, lastHealthOkAt, pendingOutboxCount: waiting } = useServiceState(hiveBreaker);
  // `false` when nothing waits, so that no "0 waiting" is shown.
  const figures = waiting > 0 && `${waiting} waiting to be sent`;
  if (isAsking) return <StatusLine tone="running">Asking the exchange…</StatusLine>;
  if (mode === "degraded_offline") {
    return <StatusLine tone="waiting" figures={figures}>The exchange does not answer. Your work goes on without it.</StatusLine>;
  }
  // Before the first good answer `lastHealthOkAt` is null, and React draws nothing for it, so
  // "Connected" is not claimed early.
  return lastHealthOkAt && <StatusLine tone="done" figures={figures}>Connected.</StatusLine>;
}

function addressHint(): string {
  const standIn = standInAddress();
  return [
    usualAddress ? "Leave it empty for the usual one." : "Leave it empty to share and fetch nothing.",
    standIn && `While it is silent, ${standIn} stands in.`,
  ].filter(Boolean).join(" ");
}
