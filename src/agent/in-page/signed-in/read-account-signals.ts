import { isInSitesFrame } from "../sites-frame.ts";
import { findAll, isShown } from "../tree.ts";
import { introducesAccount, isSitesOwn, namesAccount, signsOut } from "./account-words.ts";

export interface AccountSignals {
  title: string;
  /** Short texts that tell who is signed in. */
  signals: string[];
}

const email = /[\p{L}\p{N}_][\p{L}\p{N}._%+-]{0,63}@[\p{L}\p{N}-]+(?:\.[\p{L}\p{N}-]+)+/u;
const token = /(?<!\w)acct_[a-z0-9]{6,40}/i;
const accountMark = /account|avatar|profile|persona|signed-?in|user-?(?:menu|info|name|email|button)/i;
/** What the site itself has built around its pages. */
const frame = "header, nav, aside:has(nav, [role=navigation]), [role=banner], [role=navigation]";
const content = "main, article, [role=main], [role=article]";
/** Other people's addresses, and what they have written. */
const others = "article, [role=article], blockquote, pre, footer, table, [role=grid], [role=listbox], form, a[href^='mailto:'], [contenteditable], script, style, noscript, template";
/** In the frame, these name a page or a record. */
const titles = "a[href], h1, h2, h3, h4, h5, h6, [role=heading], [role=tab]";
const controls = "a, button, [role=button], [role=menuitem], [role=link]";
const longestBlock = 240;
const mostSignals = 12;
/** Before an address that stands beside the button which signs out: "Signed in as" */
const longestIntroduction = 25;
const mostControls = 12;

/**
 * Finds the account that the page is signed in to: by what the site's own frame says of it, or by the button that signs out. What stands in the
 * page itself may be anybody's words.
 */
export function readAccountSignals(): AccountSignals {
  const signals = new Set<string>();
  look(document, signals);
  const account = token.exec(location.pathname)?.[0];
  if (account) signals.add(account);
  return { title: document.title, signals: [...signals] };
}

/** Whether a page that has come shows that its site knows somebody, whoever that may be. */
export function readAccountOnArrival(): AccountSignals & { isSignedIn: boolean } {
  const account = readAccountSignals();
  return { ...account, isSignedIn: account.signals.length > 0 || canSignOut() || saysSo() };
}

/** Who is signed in here, as far as the site says so: "" where there is only a way to sign out. Null for nobody. */
export function readSignedIn(): string | null {
  if (findAll("input[type=password]").some(isShown)) return null;
  const [account] = readAccountSignals().signals;
  return account ?? (canSignOut() ? "" : null);
}

function canSignOut(): boolean {
  return findAll(controls).some((control) => signsOut(control) && !control.closest(`${content}, ${others}`));
}

/** "Signed in as Oak Ltd" */
function saysSo(): boolean {
  const words = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  while (words.nextNode()) {
    const { nodeValue, parentElement } = words.currentNode;
    const text = nodeValue?.trim() ?? "";
    if (text.length <= longestBlock && namesAccount(text) && !parentElement?.closest(`${content}, ${others}`)) return true;
  }
  return false;
}

function look(root: Document | ShadowRoot, signals: Set<string>): void {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT);
  for (let node = walker.nextNode(); node && signals.size < mostSignals; node = walker.nextNode()) {
    if (node instanceof Element) {
      if (node.shadowRoot) look(node.shadowRoot, signals);
      for (const name of ["aria-label", "title", "alt", "data-email"]) note(node.getAttribute(name) ?? "", node, node);
    } else if (node.parentElement) note((node.nodeValue ?? "").replace(/\s+/g, " ").trim(), node, node.parentElement);
  }

  function note(text: string, node: Node, element: Element): void {
    const isShort = text.includes("@") && text.length <= longestBlock;
    if (isShort && email.test(text) && !element.closest(others) && tellsWhoIsSignedIn(text, node, element)) signals.add(text);
  }
}

function tellsWhoIsSignedIn(text: string, node: Node, element: Element): boolean {
  const address = email.exec(text)?.[0] ?? "";
  const isInFrame = isInSitesFrame(element, frame);
  const isLabel = node === element;
  if (isInFrame && (isLabel || !element.closest(titles)) && introducesAccount(text.slice(0, text.indexOf(address)))) return true;
  if (isSitesOwn(address)) return false;
  const isShort = text.length - address.length <= longestIntroduction;
  return (isShort && !element.closest(content) && standsBesideSignOut(node)) || (isInFrame && isMarked(element, address));
}

/** With nothing between the two but other links and buttons, as in a menu. */
function standsBesideSignOut(node: Node): boolean {
  return (["nextNode", "previousNode"] as const).some((onward) => {
    const words = document.createTreeWalker(node.getRootNode(), NodeFilter.SHOW_TEXT);
    words.currentNode = node;
    for (let seen = 0; seen < mostControls && words[onward](); ) {
      const { nodeValue, parentElement } = words.currentNode;
      if (!nodeValue?.trim() || parentElement?.closest("script, style, template") || node.contains(words.currentNode)) continue;
      const control = parentElement?.closest(controls);
      if (!control) return false;
      if (signsOut(control)) return true;
      seen += 1;
    }
    return false;
  });
}

/** The site calls the part its account menu, or says so before the address. */
function isMarked(element: Element, address: string): boolean {
  let block: Element | null = element;
  for (let level = 0; level < 5 && block; level++, block = block.parentElement) {
    const words = textOf(block);
    if (words.length > longestBlock) return false;
    const marks = ["id", "class", "aria-label", "data-testid", "data-test"].map((name) => block?.getAttribute(name) ?? "").join(" ");
    if (accountMark.test(marks)) return true;
    if (!element.closest(titles) && introducesAccount(words.slice(0, Math.max(0, words.indexOf(address))))) return true;
  }
  return false;
}

/** Cut off once it is too long to be a menu or a greeting. */
function textOf(element: Element): string {
  const words = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  let text = "";
  while (text.length <= longestBlock && words.nextNode()) text = `${text} ${words.currentNode.nodeValue}`.replace(/\s+/g, " ").trim();
  return text;
}
