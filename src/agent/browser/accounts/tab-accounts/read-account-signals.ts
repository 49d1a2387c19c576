/**
 * Collects the short texts of a page that show which account is signed in. It walks through
 * elements and text, open shadow roots included, and puts each text or label with an address
 * through tellsWhoIsSignedIn. That test wants an introduction before the address, or a button to
 * sign out or an account mark close by. Patterns and helpers are declared inside the function
 * because it runs in the page, where the scope of this module does not exist. All roots add to one
 * set, which drops duplicates.
 */
export interface AccountSignals {
  title: string;
  /** Short texts that tell who is signed in. */
  signals: string[];
}

/**
 * Runs in the page: finds the account that it is signed in to, by its account menu, its greeting or the button that signs
 * out. Addresses in lists, forms and contact lines are other people's.
 */
export function readAccountSignals(): AccountSignals {
  // The domain needs a dot, so "ana@shop" is no address. Without the g flag, test and exec carry
  // no position from one call to the next.
  const email = /[\p{L}\p{N}_][\p{L}\p{N}._%+-]{0,63}@[\p{L}\p{N}-]+(?:\.[\p{L}\p{N}-]+)+/u;
  const token = /(?<!\w)acct_[a-z0-9]{6,40}/i;
  // In English, German, French, Spanish, Italian, Portuguese and Dutch.
  const signedInAs = /(?:(?:signed|logged)[ -]?in (?:as|with|using)|angemeldet als|connectée? en tant que|(?:sesión iniciada|conectad[oa]) como|accesso effettuato come|ingelogd als)[^@]{0,40}$/i;
  // Tested on the words before an address, so it has to reach their end. "Hello Ana (" passes;
  // "Welcome to the shop, " does not, because it greets to a place.
  const greeting = new RegExp(
    "(?<!\\w)(?:hello|hi|welcome(?: back)?|hallo|willkommen(?: zurück)?|bonjour|bienvenue|hola|bienvenid[oa]|ciao|benvenut[oa]|olá|bem-vind[oa]|welkom)"
      + "(?! (?:to|in|bei|auf|dans|chez|sur|a|en|su|nel|em|op) )[^@.:;?!]{0,40}\\W{0,3}$",
    "i",
  );
  // "My account" and "Create an account" stand before the shop's own address as well.
  const accountLabel = new RegExp(
    "(?<!(?:an|another|new|the|about your) )(?:accounts?|profile|konto|compte|cuenta|conta)(?: (?:d[eio] )?google)?(?: ?: [^@.;?!]{1,40})?\\W{0,3}$", "i",
  );
  const signOut = /(?<!\w)(?:(?:sign|log)[ -]?(?:out|off)|abmelden|ausloggen|se déconnecter|déconnexion|cerrar sesión|disconnetti|terminar sessão|uitloggen|afmelden)(?!\w)/i;
  const accountMark = /account|avatar|profile|persona|signed-?in|user-?(?:menu|info|name|email|button)/i;
  const frame = "header, nav, aside, [role=banner], [role=navigation], [role=menu], [role=dialog], dialog, [popover]";
  const others = "footer, table, [role=grid], [role=listbox], form, a[href^='mailto:'], [contenteditable], script, style, noscript, template";
  const longestBlock = 240;

  /** Cut off once it is too long to be a menu or a greeting. */
  const textOf = (element: Element) => {
    const words = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
    let text = "";
    // The result may be longer than longestBlock, and that is how callers recognize a block that
    // is too large. The rest of it need not be read.
    while (text.length <= longestBlock && words.nextNode()) text = `${text} ${words.currentNode.nodeValue}`.replace(/\s+/g, " ").trim();
    return text;
  };
  const marksOf = (element: Element) =>
    ["id", "class", "aria-label", "data-testid", "data-test"].map((name) => element.getAttribute(name) ?? "").join(" ");
  const isSitesOwn = (address: string) => {
    const [name = "", domain = ""] = address.toLowerCase().split("@");
    return /^(?:contact|hello|help|hi|info|mail|office|sales|service|support|team)$/.test(name)
      && `.${location.hostname}`.endsWith(`.${domain}`);
  };
  const tellsWhoIsSignedIn = (element: Element, text: string) => {
    const address = email.exec(text)?.[0] ?? "";
    const introduces = (before: string) => signedInAs.test(before) || greeting.test(before) || accountLabel.test(before);
    // Comes before the check for the site's own address: after "signed in as", even info@ is an
    // account.
    if (introduces(text.slice(0, text.indexOf(address)))) return true;
    if (isSitesOwn(address)) return false;
    const isInFrame = element.closest(frame) !== null;
    let block: Element | null = element;
    // Looks at the element and up to four of its ancestors, and gives up at the first block that
    // is too long. Words for signing out count anywhere, but ids and classes only within a menu,
    // header or similar frame.
    for (let level = 0; level < 5 && block; level++, block = block.parentElement) {
      const words = textOf(block);
      if (words.length > longestBlock) return false;
      // An address from an attribute may be missing from the block's text. Without Math.max, the
      // -1 would make slice return almost the whole text as the words before it.
      if (signOut.test(words) || introduces(words.slice(0, Math.max(0, words.indexOf(address))))) return true;
      if (isInFrame && accountMark.test(marksOf(block))) return true;
    }
    return false;
  };

  const signals = new Set<string>();
  const look = (root: Document | ShadowRoot) => {
    const walker = document.createTreeWalker(root, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT);
    for (let node = walker.nextNode(); node && signals.size < 12; node = walker.nextNode()) {
      if (node instanceof Element) {
        // The walker does not enter shadow roots by itself, so each one gets a walk of its own.
        // The climb through parents ends at its edge.
        if (node.shadowRoot) look(node.shadowRoot);
        for (const name of ["aria-label", "title", "alt", "data-email"]) {
          const label = node.getAttribute(name) ?? "";
          if (label.includes("@") && label.length <= longestBlock && email.test(label) && !node.closest(others) && tellsWhoIsSignedIn(node, label)) {
            signals.add(label);
          }
        }
        continue;
      }
      const element = node.parentElement;
      const text = (node.nodeValue ?? "").replace(/\s+/g, " ").trim();
      if (!element || !text.includes("@") || text.length > longestBlock) continue;
      if (email.test(text) && !element.closest(others) && tellsWhoIsSignedIn(element, text)) signals.add(text);
    }
  };
  look(document);
  const account = token.exec(location.pathname)?.[0];
  if (account) signals.add(account);
  return { title: document.title, signals: [...signals] };
}
