/*
 * Sets up the receptionist for the company of the project on screen. The desk switch and the inbox
 * option are stored in the settings; numbers and names are stored per company among the
 * receptionists. What the owner enters is at first just kept here: callers notice it after sync
 * has sent it to the telephone service. Without a connection he can still fill in the fields. The
 * guide to forwarding stays in view after the desk is turned off, for as long as calls may still
 * arrive.
 */
import { companyIdentityOf } from "#common/projects/company-identity.ts";
import { changeReceptionist, noReceptionist, receptionists, type Receptionist } from "#connectors/telephony/receptionists.ts";
import { receptionistTelephony } from "#connectors/telephony/receptionist-telephony.ts";
import { normalizePhone } from "#connectors/telephony/phone-number.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { shownProject } from "#projects/chats/project-on-screen.ts";
import { isGatewayOpen } from "#settings/ask-gateway.ts";
import { currentSettings, updateSettings } from "#settings/settings-store.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { CopyButton } from "../../../kit/controls/CopyButton.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { Switch } from "../../../kit/fields/Switch.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { Fold } from "../../../kit/layout/Fold.tsx";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { Pill } from "../../../kit/signs/Pill.tsx";
import { SavedText } from "../SavedText.tsx";
import { SettingsSection } from "../SettingsSection.tsx";
import { CallersList } from "./CallersList.tsx";
import { GreetingFields } from "./GreetingFields.tsx";

/** Until the owner has chosen. */
const noDesk = { enabled: false, autoVerifyInboxCode: true };

/** The receptionist who answers a company's telephone. The maker's telephone service does the talking. */
export function TelephoneSection() {
  // The default in the pattern holds while telnyxConfig is undefined. The hooks stand before the
  // early return for a paired phone, because React needs the same hooks in the same order at every
  // render.
  const { enabled: isEnabled, autoVerifyInboxCode } = useServiceState(currentSettings, ({ telnyxConfig = noDesk }) => telnyxConfig);
  // The selector ignores its argument: following the settings serves to ask again when they
  // change.
  const isConnected = useServiceState(currentSettings, () => isGatewayOpen());
  const { companyEntityId: companyId, companyDisplayName: companyName } = useServiceState(shownProject, companyIdentityOf);
  // A company without an entry gets noReceptionist, so the fields below can be read without a
  // check.
  const { didE164: number, forwardedFromDidE164: forwardedFrom, gatewayUser } = useServiceState(receptionists, (all) => all[companyId] ?? noReceptionist);
  // The computer hears the callers for a phone.
  if (isPairedPhone()) return null;
  // Turning the desk off here doesn't end the forwarding at the owner's telephone company. With a
  // number, a gatewayUser and a connection, calls can go on arriving, so the hint changes and the
  // guide stays.
  const isStillReached = isConnected && !isEnabled && number !== "" && Boolean(gatewayUser);
  // Defaults first, then what is stored, then the change. The first time the desk is switched on,
  // this stores { enabled: true, autoVerifyInboxCode: true }.
  const change = (fields: Partial<typeof noDesk>) => void updateSettings((settings) => ({
    ...settings, telnyxConfig: { ...noDesk, ...settings.telnyxConfig, ...fields },
  }));

  return (
    <SettingsSection
      title="Telephone"
      hint={
        isStillReached ? "The desk is off, so nobody tells you who has called. Calls that you have forwarded still reach the receptionist until you end that."
          : isConnected ? `A receptionist answers calls and texts for ${companyName}, and tells you who was urgent.`
          : "Nobody answers yet: this studio isn't connected with a telephone service. What you enter is kept."
      }
      aside={!isConnected && <Pill>Not connected</Pill>}
    >
      <Switch label="Telephone desk" hint={isConnected ? "While it is on, the studio looks every minute for what callers have said." : undefined} isOn={isEnabled} onChange={(enabled) => change({ enabled })} />
      {isEnabled && (
        <Switch
          label="Read codes in the company's inbox"
          hint="For services that confirm an account by e-mail."
          isOn={autoVerifyInboxCode}
          onChange={(isOn) => change({ autoVerifyInboxCode: isOn })}
        />
      )}
      {isStillReached && <ForwardingGuide number={number} forwardedFrom={forwardedFrom} />}
      {isEnabled && <Desk key={companyId} companyId={companyId} companyName={companyName} isConnected={isConnected} />}
    </SettingsSection>
  );
}

/**
 * Mounted with the company as its key, so no draft passes from one company to the next. A text
 * still being typed at the switch is saved by SavedText through the old callbacks, and thus under
 * the company it was typed for.
 */
function Desk({ companyId, companyName, isConnected }: { companyId: string; companyName: string; isConnected: boolean }) {
  const receptionist = useServiceState(receptionists, (all) => all[companyId] ?? noReceptionist);
  const { didE164: number, forwardedFromDidE164: forwardedFrom, ownerPhoneE164: ownerPhone, botName, gatewayUser } = receptionist;

  // Stores a change for this company and sends nothing. The company's current name goes along each
  // time, so the entry doesn't keep an old one.
  function keep(change: Partial<Receptionist>) {
    changeReceptionist(companyId, { companyName, ...change });
    // Urgent callers would go on reaching his old number.
    if (isConnected && gatewayUser) showToast("Kept here. It holds for callers once you let the receptionist answer again.");
  }

  /** What is no whole number would reach nobody. */
  function keepPhone(field: "didE164" | "forwardedFromDidE164" | "ownerPhoneE164", text: string) {
    // An empty text passes as well: that is how the owner removes a number. Anything else that
    // can't be normalized isn't stored, and since SavedText drops its draft after saving, the
    // field returns to the number kept before.
    const phone = normalizePhone(text);
    if (phone || !text) keep({ [field]: phone });
    else showToast(`“${text}” can't be called like this. Outside North America, a number needs its country in front, such as +44.`, { tone: "failed" });
  }

  // Sends the entry as it is kept, not the drafts in the fields. A draft becomes part of it when
  // its field loses focus or the owner presses Enter.
  async function sync() {
    // The service is told which number to answer, so without one there is nothing to send. The
    // button itself just checks the connection.
    if (!number) return showToast("Enter the receptionist's number first.", { tone: "failed" });
    const { ok } = await receptionistTelephony.syncCloudReceptionistConfig({
      didE164: number, companyId, companyName, botName: botName || undefined, ownerPhoneE164: ownerPhone, forwardedFromDidE164: forwardedFrom,
    });
    showToast(ok ? `The receptionist answers ${number} from now on.` : "The telephone service didn't take it, so nothing has changed there.", { tone: ok ? "done" : "failed" });
  }

  // The three numbers go through keepPhone, the name straight to keep: any text will do for a
  // name, even none, which sync then sends as undefined.
  return (
    <>
      <Field label="The receptionist's number" hint="Ask for one in the chat, or enter the one that you have got.">
        <SavedText value={number} onSave={(text) => keepPhone("didE164", text)} placeholder="+1 918 555 0199" />
      </Field>
      <Field label="Your company's own number" hint="Its calls are forwarded. It stays yours.">
        <SavedText value={forwardedFrom} onSave={(text) => keepPhone("forwardedFromDidE164", text)} placeholder="+1 918 555 0100" />
      </Field>
      <Field label="Your own telephone" hint="For callers who can't wait.">
        <SavedText value={ownerPhone} onSave={(text) => keepPhone("ownerPhoneE164", text)} />
      </Field>
      <Field label="The receptionist's name">
        <SavedText value={botName} onSave={(text) => keep({ botName: text })} placeholder="Tuvo" />
      </Field>
      <GreetingFields companyId={companyId} companyName={companyName} botName={botName} />
      <Button kind="primary" className="self-start" disabled={!isConnected} onClick={sync}>Let the receptionist answer</Button>
      {number && <ForwardingGuide number={number} forwardedFrom={forwardedFrom} />}
      <CallersList companyId={companyId} />
    </>
  );
}

/** The owner's own telephone company does the forwarding. */
function ForwardingGuide({ number, forwardedFrom }: { number: string; forwardedFrom: string }) {
  // Drawn from two places that exclude each other: by Desk while the desk is on, and by
  // TelephoneSection once it is off and calls still arrive.
  const { summaryText, disableCode } = receptionistTelephony.getZeroPortingCallForwardingGuide(number, forwardedFrom);
  // One string serves both the paragraph and the copy button, so the two can't differ. The line
  // break shows because the paragraph has whitespace-pre-line.
  const text = `${summaryText}\n• To end it: Dial ${disableCode}`;
  return (
    <Fold label="How to forward your calls">
      <div className="flex items-start gap-2">
        <p className="min-w-0 flex-1 whitespace-pre-line wrap-anywhere">{text}</p>
        <CopyButton getText={() => text} label="Copy the guide" />
      </div>
    </Fold>
  );
}
