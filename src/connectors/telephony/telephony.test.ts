// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from "vitest";
import { storedOwnersKeys, takeOwnersNews } from "#platform/storage/owners-store.ts";
import { askGateway, gatewayUser } from "#settings/ask-gateway.ts";
import { readMailPage } from "./mail-page-script.ts";
import { normalizePhone } from "./phone-number.ts";
import { readInbox, wantsNoMore } from "./read-inbox.ts";
import { changeReceptionist } from "./receptionists.ts";
import { receptionistTelephony as phone } from "./receptionist-telephony.ts";

vi.mock("#settings/ask-gateway.ts", () => ({ askGateway: vi.fn(async () => ({ ok: false, error: "not connected" })), gatewayUser: vi.fn(() => "guest@guest.invalid"), gatewayGuest: () => "guest@guest.invalid" }));
afterEach(() => localStorage.clear());

const outreach = {
  isInbound: false, isOwnerCommand: false, companyId: "tea", recipients: ["(918) 555-0100"], rawPromptOrNotes: "Your quote", isOutboundAiCall: false,
  hasPriorExpressConsent: false, isMarketingSms: false, hasWrittenMarketingOptIn: false,
};

it.each<[string, Partial<typeof outreach>, string | undefined]>([
  ["one customer about his quote", {}, undefined],
  ["two people at once", { recipients: ["9185550100", "9185550101"] }, "Bulk CSV"],
  ["nobody", { recipients: [] }, undefined],
  ["a blast by its notes", { rawPromptOrNotes: "blast 500 leads" }, "Bulk CSV"],
  ["a blast with a comma", { rawPromptOrNotes: "blast 1,000 leads" }, "Bulk CSV"],
  ["notes that only sound like one", { rawPromptOrNotes: "stop blasting 500 leads" }, undefined],
  ["a call without consent", { isOutboundAiCall: true }, "Outbound AI Voice Consent"],
  ["an advertisement with consent to a call alone", { isOutboundAiCall: true, hasPriorExpressConsent: true, isMarketingSms: true }, "Marketing SMS Gate"],
])("decides about %s", (_case, change, reason) => {
  const decision = phone.checkTcpaOutreachCompliance({ ...outreach, ...change });
  expect(decision.allowed ? undefined : decision.reason).toEqual(reason && expect.stringContaining(reason));
});

it("never again writes to who has answered STOP, but answers him", () => {
  phone.recordSmsOptOut("tea", "918-555-0100");
  phone.recordSmsOptOut("tea", "call me");
  const toTwo = { ...outreach, recipients: ["9185550101", "+1 918 555 0100"] };
  expect(phone.checkTcpaOutreachCompliance(toTwo)).toEqual({ allowed: false, reason: expect.stringContaining("Recipient +19185550100 previously replied STOP") });
  expect(phone.checkTcpaOutreachCompliance({ ...toTwo, isInbound: true }).allowed).toBe(true);
  expect(phone.isPhoneOptedOutOfSms("cups", "9185550100")).toBe(false);
  // One damaged entry must not hide the others, nor himself.
  localStorage.setItem("daravor_sms_optout_ledger_v1_cups", '{"+19185550102":null,"+19185550103":{"reason":"STOP_REPLY"}}');
  expect(["9185550102", "9185550103"].map((number) => phone.isPhoneOptedOutOfSms("cups", number))).toEqual([true, true]);
  // Nor does who answers next take the place of all that can't be read any more.
  localStorage.setItem("daravor_sms_optout_ledger_v1/cups", '{"+19185550102":');
  phone.recordSmsOptOut("cups", "9185550104");
  expect(localStorage.getItem("unreadable:daravor_sms_optout_ledger_v1/cups")).toContain("+19185550102");
});

it("hears each caller once, also where another company has many", async () => {
  const at = Date.now();
  const inboxes = {
    // What can't be read hides no other: somebody may have answered STOP.
    quiet: [null, { id: "q1", type: "sms", from: "9185550105", text: "Stop texting me, please!", at: at - 9e7 }, { id: "q2", type: "sms", from: "9185550106", text: "Where is the bus stop?", at: at - 9e7 }],
    busy: Array.from({ length: 250 }, (_, index) => ({ id: `b${index}`, type: "call", text: "Hi", at: at - index })),
  };
  vi.mocked(askGateway).mockImplementation(async (path) => ({ ok: true, status: 200, body: { events: path.includes("=quiet&") ? inboxes.quiet : inboxes.busy } }));
  expect(await readInbox("quiet")).toHaveLength(2);
  expect(await readInbox("busy")).toHaveLength(250);
  expect(await readInbox("quiet")).toEqual([]);
  expect(["9185550105", "9185550106"].map((number) => phone.isPhoneOptedOutOfSms("quiet", number))).toEqual([true, false]);
  vi.mocked(askGateway).mockImplementation(async () => ({ ok: false, error: "not connected" }));
});

it("knows in each of the owner's browsers who has called, and who has answered STOP", async () => {
  const stop = { id: 1, type: "sms", from: "9185550107", text: "STOP", at: Date.now() };
  vi.mocked(askGateway).mockImplementation(async () => ({ ok: true, status: 200, body: { events: [stop] } }));
  await readInbox("tea");
  const texts = Object.fromEntries(storedOwnersKeys().map((key) => [key, localStorage.getItem(key) ?? "{}"]));
  localStorage.clear();
  takeOwnersNews({ texts });
  expect(phone.isPhoneOptedOutOfSms("tea", "9185550107")).toBe(true);
  vi.resetModules();
  expect(await (await import("./read-inbox.ts")).readInbox("tea")).toEqual([]);
  vi.mocked(askGateway).mockImplementation(async () => ({ ok: false, error: "not connected" }));
});

it("goes on hearing a desk's callers when the owner gives his e-mail later", async () => {
  vi.mocked(askGateway).mockImplementation(async () => ({ ok: true, status: 200, body: { ok: true } }));
  await phone.syncCloudReceptionistConfig({ didE164: "9185550100", companyId: "tea" });
  vi.mocked(gatewayUser).mockReturnValue("ana@tea.test");
  await readInbox("tea");
  expect(askGateway).toHaveBeenLastCalledWith(expect.stringContaining("/inbox?companyId=tea"), { email: "guest@guest.invalid" });
  // An earlier version has kept no name.
  changeReceptionist("mugs", { didE164: "+19185550102" });
  vi.mocked(askGateway).mockClear();
  await readInbox("mugs");
  expect(vi.mocked(askGateway).mock.calls.map(([, call]) => call?.email)).toEqual(["ana@tea.test", "guest@guest.invalid"]);
  await phone.syncCloudReceptionistConfig({ didE164: "9185550101", companyId: "cups" });
  expect(askGateway).toHaveBeenLastCalledWith("/v1/telephony/config", expect.objectContaining({ email: "ana@tea.test" }));
  vi.mocked(gatewayUser).mockReturnValue("guest@guest.invalid");
  vi.mocked(askGateway).mockImplementation(async () => ({ ok: false, error: "not connected" }));
});

it("keeps the greeting that the law asks for until the owner answers for another one", async () => {
  const change = { safeHarborEnabled: false, waiverAccepted: false, outboundConsentAttested: false, customGreetingOverride: "Hi" };
  expect(await phone.setSafeHarborReceptionistConfig("tea", change)).toMatchObject({ ok: false });
  expect(askGateway).not.toHaveBeenCalledWith("/v1/telephony/compliance-waiver", expect.anything());
  expect(phone.getSafeHarborReceptionistConfig("tea", "Tea")).toMatchObject({ safeHarborEnabled: true, defaultSafeHarborGreeting: expect.stringContaining("calling Tea! I'm Tuvo") });
  expect(await phone.setSafeHarborReceptionistConfig("tea", { ...change, waiverAccepted: true })).toMatchObject({ ok: true, waiverAuditId: expect.stringMatching(/^local_waiver_/) });
  expect(phone.getSafeHarborReceptionistConfig("tea")).toMatchObject({ safeHarborEnabled: false, customGreetingOverride: "Hi" });
});

it.each([
  ["9185550100", "+19185550100"], ["1 (918) 555-0100", "+19185550100"], ["+44 20 7946 0958", "+442079460958"], ["555-0100", ""],
  ["\u202d+1 (918) 555\u20110100\u202c", "+19185550100"], ["whatsapp:+19185550100", "+19185550100"], ["0044 20 7946 0958", "+442079460958"], ["tomorrow at 10", ""],
  ["+44 (0)20 7946 0958", "+442079460958"], ["06 12 34 56 78", ""], ["Tel. +44 20 7946 0958", "+442079460958"], ["Ann: (918) 555-0100 (mobile)", "+19185550100"], ["918 555 0100 x12", ""],
  ["+49 0171 1234567", "+491711234567"], ["+39 06 1234567", "+39061234567"],
])("reads the number %s", (text, number) => expect(normalizePhone(text)).toBe(number));

it("opens only links of the provider itself", async () => {
  const page = (link: string) => async () => ({ ok: true, value: { found: true, clicked: false, ageMinutes: 3, code: null, link } });
  const open = vi.fn(async () => {});
  expect(await phone.autoVerifyCompanyInbox("@Telnyx.com/x", page("https://evil.test/telnyx.com/verify"), open)).toMatchObject({ ok: false, senderDomain: "telnyx.com" });
  expect(open).not.toHaveBeenCalled();
  for (const sender of ["telnyx.com", "no-reply@telnyx.com", "https://www.telnyx.com/"]) {
    expect(await phone.autoVerifyCompanyInbox(sender, page("https://portal.telnyx.com/verify"), open)).toMatchObject({ ok: true, receivedMinutesAgo: 3, senderDomain: "telnyx.com" });
  }
});

it("finds the sender's newest mail, his code and his own link in an inbox", () => {
  const clicked: string[] = [];
  const show = (html: string) => {
    document.body.innerHTML = html;
    for (const row of document.querySelectorAll<HTMLElement>("tr")) row.onclick = () => clicked.push(row.innerText);
    return readMailPage("telnyx.com", 10);
  };
  const rows = ["Twilio 1 min ago", "Telnyx old, 12 min ago", "Telnyx new, 5 min ago"].map((text) => `<tr class="zA"><td>${text}</td></tr>`).join("");
  expect(show(`<table>${rows}</table>`)).toMatchObject({ found: true, clicked: true, ageMinutes: 5, code: null, link: null });
  expect(clicked).toEqual(["Telnyx new, 5 min ago"]);
  show('<table><tr class="zA"><td><span email="hello@telnyx.com">The phone people</span></td></tr></table>');
  expect(clicked.at(-1)).toBe("The phone people");
  const links = ["https://share.test/?confirm=telnyx.com", "https://portal.telnyx.com/verify"].map((href) => `<a href="${href}">Open</a>`).join(" ");
  expect(show(`<p>Order 111111. Your verification code is 246810.</p>${links}`)).toMatchObject({ found: true, clicked: false, code: "246810", link: "https://portal.telnyx.com/verify" });
  expect(show("<p>Your verification code is 246810.</p>")).toMatchObject({ found: false, code: null });
  // The code of another service, or an old one, stands above his.
  const withCodes = ["Stripe: your login code is 111111, 1 min ago", "Telnyx: code 222222, telnyx.com, 40 min ago", "Telnyx: code 333333, telnyx.com. It expires in 15 minutes. 2 min ago"];
  expect(show(`<table>${withCodes.map((text) => `<tr class="zA"><td>${text}</td></tr>`).join("")}</table>`)).toMatchObject({ code: "333333", ageMinutes: 2 });
});

it.each([
  ["STOP", true], ["Wrong number. Please stop texting me!", true], ["Don’t text me again", true], ["take me off your list please", true], ["Remove me", true], ["stop pls", true], ["can u stop texting me", true], ["no more texts, thanks", true],
  ["Stop sending me these messages", true], ["Hi, do not contact this number any more.", true],
  ["no thanks stop", true], ["Stop, wrong number", true], ["stop it already", true], ["I no longer want the texts", true], ["Quit texting me", true], ["I want to opt out", true], ["I don't want these texts anymore", true], ["not interested please take me off the list", true], ["I don't want any more mulch", false],
  ["Unsubscribe me from this list", true], ["I want to unsubscribe from these messages", true], ["Hi, please stop texting me about the offer", true], ["Stop sending texts to this number", true], ["Remove this number from your list", true], ["no more", true], ["No more than 5 please", false],
  ["STOP. I already have a plumber", true], ["Stop - I bought one", true], ["I said stop texting!", true], ["I don't want any texts from you", true], ["Can you please stop?", true], ["Stop, the gate is at the back", false], ["I'm at the bus stop. Where are you?", false],
  ["Cancel my appointment", false], ["Stop by tomorrow", false], ["Don't text me the address, call me", false], ["Take me to the bus stop", false], ["Take my number, I'm free at 5", false], ["Can you remove me from Friday's schedule?", false],
])("%j asks for no more texts: %s", (text, isMeant) => expect(wantsNoMore(text)).toBe(isMeant));
