/**
 * Turns the address, title and text of a page into advice for the model, one hint a line. The
 * patterns run over a single string made of the three, so a match in the address alone is enough.
 * A usable group of code boxes is described first, and the authorize hint stands in only where
 * there is no such group. The e-mail policy is decided apart from both and comes last.
 */
interface PageText {
  url: string;
  title: string;
  bodyText: string;
}

/** Fields that take one character each of a code. */
export interface SegmentedCodeGroup {
  slotCount: number;
  /** Numbers of elements, as the page's reading gives them. */
  firstVyraId: string;
  /**
   * May be empty or equal to the first; the hint then names a single box.
   */
  lastVyraId: string;
  filledCount: number;
  /** One character a field. */
  currentPattern: string;
}

/**
 * Counts for the body only: wording further down has no effect, while address and title are
 * searched whole.
 */
const readLength = 3500;
const verificationScreen = new RegExp(
  "/sessions/two-factor|/sudo\\b|/challenge/|confirm access|verify your identity|verify it['’]?s you|two[- ]factor|"
    + "2-step verification|choose (?:a )?verification method|having problems",
  "i",
);
/**
 * The last choice fits a page that names the mailbox, such as "get a verification code at ana@": 1
 * to 64 characters without a space before the @.
 */
const emailOffer = new RegExp(
  "verify (?:via|with|by) email|send (?:a )?(?:code|link) to (?:your )?email|email verification|email code|use email|"
    + "get a verification code at [^\\s@]{1,64}@",
  "i",
);
/**
 * The `\b` lets "/device" and "/device?x=1" match, but not "/devices".
 */
const deviceActivation = /\/login\/device|\/devicelogin|\/device\b|device activation|enter the code displayed on your device/i;

/** A screen that wants to know who is there, and would take an answer by e-mail. */
export function offersEmailVerification(page: PageText): boolean {
  const text = textOf(page);
  // Both have to match, so an ordinary sign-in page that merely offers to send a link to your
  // email is left alone.
  return verificationScreen.test(text) && emailOffer.test(text);
}

/** What the model has to know to get through the code and device screens of a sign-in; "" on other pages. */
export function buildVerificationInputHints({ segmentedGroups, ...page }: PageText & { segmentedGroups: readonly SegmentedCodeGroup[] }): string {
  const isDeviceActivation = deviceActivation.test(textOf(page));
  // The first group that fits wins. One without a first number is passed over, since the hint
  // would have no target to type into.
  const group = segmentedGroups.find(({ slotCount, firstVyraId }) => slotCount >= 4 && slotCount <= 10 && firstVyraId);
  const hints: string[] = [];
  // Boxes go before the authorize hint because the code has to be typed first; on a device screen
  // the closing words name that button anyway.
  if (group) hints.push(describeCodeInput(group, isDeviceActivation));
  else if (isDeviceActivation && /authorize\b/i.test(page.bodyText.slice(0, readLength))) {
    hints.push("[🔑 OAUTH DEVICE AUTHORIZATION SCREEN]: Click the primary Authorize button to complete device sign-in when authorized by the user.");
  }
  if (offersEmailVerification(page)) {
    hints.push("[📧 EMAIL-FIRST VERIFICATION POLICY]: This confirmation screen offers an Email verification option. Automatically choose Email verification first (and read the code from the user's inbox if accessible) instead of SMS/cellphone/authenticator—only pause for the user's cellphone if email verification is unavailable.");
  }
  return hints.join("\n");
}

function describeCodeInput(group: SegmentedCodeGroup, isDeviceActivation: boolean): string {
  const { slotCount, firstVyraId: first, lastVyraId: last, filledCount, currentPattern } = group;
  // First 4 and last 9 give "#4..#9"; an empty last number gives "#4".
  const range = last && last !== first ? `#${first}..#${last}` : `#${first}`;
  const closing = isDeviceActivation
    ? "This is an OAuth Device Activation screen (the code comes from the PC/CLI prompt, NOT a cell phone)—after filling all boxes in ONE call, click Continue and then Authorize!"
    : "After filling all boxes in ONE call, click Continue / Verify / Submit!";
  return `[🔢 SEGMENTED ${slotCount}-BOX CODE INPUT DETECTED (${range} | filled: ${filledCount}/${slotCount} | current: "${currentPattern}")]: NEVER type one digit at a time or repeatedly overwrite box #${first}! Emit ONE single <vyra_action>{"tool":"type","target":"#${first}","text":"FULL_CODE_HERE","submit":false}</vyra_action> (hyphens/spaces like "7E04-3A61" are stripped and distributed across all ${slotCount} boxes atomically via paste + per-slot verification). ${closing}`;
}

function textOf({ url, title, bodyText }: PageText): string {
  return `${url} ${title} ${bodyText.slice(0, readLength)}`;
}
