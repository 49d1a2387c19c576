import type { SignInWords } from "./sign-in-words.ts";

/** What a sign-in page offers at the moment. */
export interface SignInForm {
  hasUserField: boolean;
  /** The user name has to be typed: the field is empty or holds another one. */
  needsUserName: boolean;
  hasPasswordField: boolean;
  /** The password is a new one, which the page wants twice. */
  hasRepeatField: boolean;
  hasSubmit: boolean;
  /** A page that would rather send a code or a link offers the password as well. */
  canUsePassword: boolean;
  /** There is no form yet, but something that opens one. */
  canOpenForm: boolean;
}

/** What the last look at the form has found, in the agent's own world of the page. */
export interface SignInWorld {
  __vyraLoginUserEl?: Element;
  __vyraLoginPassEl?: Element;
  daravorLoginRepeatEl?: Element;
  __vyraLoginSubmitEl?: Element;
  daravorLoginSwitch?: Element;
  daravorLoginOpener?: Element;
}

/** Runs in the page: finds the form to sign in with, past search boxes, newsletters, new accounts and traps for robots. */
export function findSignInForm(userName: string, { signIn, password: aPassword }: SignInWords): SignInForm {
  const world = globalThis as SignInWorld;
  const all: Element[] = [];
  const collect = (root: Document | ShadowRoot) => {
    for (const element of root.querySelectorAll("*")) {
      all.push(element);
      if (element.shadowRoot) collect(element.shadowRoot);
      const frame = element.localName === "iframe" ? (element as HTMLIFrameElement).contentDocument : null;
      if (frame) collect(frame);
    }
  };
  collect(document);

  const parentOf = (node: Node): Node | null => (node instanceof ShadowRoot ? node.host : (node.parentNode ?? null));
  const isInside = (node: Node, container: Node) => {
    for (let around: Node | null = node; around; around = parentOf(around)) if (around === container) return true;
    return false;
  };
  const closest = (element: Element, selector: string) => {
    for (let around: Node | null = element; around; around = parentOf(around)) {
      if ("matches" in around && (around as Element).matches(selector)) return around as Element;
    }
    return null;
  };
  const isCutOff = (element: Element) => {
    let { position } = getComputedStyle(element);
    for (let around = element.parentElement; around && !around.matches("body, html") && position !== "fixed"; around = around.parentElement) {
      const style = getComputedStyle(around);
      // What has a place of its own is cut off only by what that place goes by.
      if (position === "absolute" && style.position === "static" && style.transform === "none") continue;
      const { width, height } = around.getBoundingClientRect();
      if ((width < 8 || height < 8) && style.overflow !== "visible") return true;
      position = style.position;
    }
    return false;
  };
  const canBeSeen = (element: Element) => {
    const { width, height, right, bottom } = element.getBoundingClientRect();
    const view = element.ownerDocument.defaultView ?? window;
    return width >= 8 && height >= 8 && right + view.scrollX > 0 && bottom + view.scrollY > 0
      && element.checkVisibility({ opacityProperty: true, visibilityProperty: true })
      && !closest(element, "[aria-hidden=true], [inert]") && !isCutOff(element);
  };
  const wordsOf = (element: Element) => {
    const { innerText, value, labels } = element as HTMLInputElement;
    const names = ["aria-label", "name", "id", "placeholder", "autocomplete", "title"].map((name) => element.getAttribute(name));
    const label = [...(labels ?? [])].map(({ textContent }) => textContent);
    const own = element.localName === "input" && !/^(?:submit|button)$/.test((element as HTMLInputElement).type) ? "" : innerText || value;
    return { own: (own ?? "").replace(/\s+/g, " ").trim() || (names[0] ?? ""), names: [...names, ...label].join(" ") };
  };

  const fillable = (all as HTMLInputElement[]).filter((element) =>
    element.localName === "input" && !element.disabled && !element.readOnly && element.tabIndex >= 0
    && !/one-time-code/.test(element.autocomplete) && canBeSeen(element));
  const fields = fillable.filter(({ autocomplete }) => !/new-password/.test(autocomplete));
  const passwords = fields.filter(({ type }) => type === "password");
  /** The password fields that follow one another directly. */
  const rowOf = (field: HTMLInputElement) => {
    const isOther = ({ type, form }: HTMLInputElement) => type !== "password" || form !== field.form;
    const place = fillable.indexOf(field);
    const end = fillable.findIndex((other, index) => index > place && isOther(other));
    return fillable.slice(fillable.findLastIndex((other, index) => index < place && isOther(other)) + 1, end === -1 ? undefined : end);
  };
  const begins = /sign ?up|reg[ií]st|\bjoin\b|create .{0,12}account|konto (?:erstellen|anlegen)|inscri|créer|crear|criar|cadastr|iscriv|aanmaken/i;
  /** Two of them are there to choose a new one, mostly for an account that the owner has already. */
  const isForNewPassword = (first: HTMLInputElement) => {
    const [, second, ...others] = rowOf(first);
    if (first.type !== "password" || !second || others.length > 0 || /current|\bold|existing|previous/i.test(wordsOf(first).names)) return false;
    let around = parentOf(second);
    const buttonsIn = (node: Node) => [...(Element.prototype.querySelectorAll.call(node, "button, [type=submit]") as NodeListOf<Element>)];
    while (around && (!isInside(first, around) || buttonsIn(around).length === 0)) around = parentOf(around);
    return !around || buttonsIn(around).every((button) => !begins.test(wordsOf(button).own));
  };
  const password = passwords.find(({ autocomplete }) => /current-password/.test(autocomplete))
    ?? passwords.find((field) => (field.form ? passwords.filter(({ form }) => form === field.form) : rowOf(field)).length === 1)
    ?? fillable.find(isForNewPassword);
  const repeat = password && isForNewPassword(password) ? rowOf(password)[1] : undefined;

  // In English, German, French, Spanish, Italian, Portuguese and Dutch, as all the words here.
  const userNames = new RegExp(
    "user|e-?mail|log-?in|sign-?in|account|identifier|phone|member|customer|benutzer|kennung|kunde|konto|telefon|identifiant|utilisateur|courriel|"
      + "compte|usuario|correo|cuenta|utente|utilizador|gebruiker",
    "i",
  );
  const scoreOf = (field: HTMLInputElement) => {
    if (/username|email/.test(field.autocomplete)) return 4;
    if (field.type === "email") return 3;
    return userNames.test(wordsOf(field).names) ? 2 : 0;
  };
  const names = fields
    .filter((field) => /^(?:text|email|tel)$/.test(field.type) && !closest(field, "[role=search]"))
    .filter((field) => (password ? field.form === password.form && all.indexOf(field) < all.indexOf(password) : scoreOf(field) > 0));
  const best = Math.max(...names.map(scoreOf));
  let user = names.findLast((field) => scoreOf(field) === best);

  const buttons = all.filter((element) =>
    element.matches("button, input[type=submit], input[type=button], input[type=image], a, [role=button], [role=link]") && canBeSeen(element));
  const goesOn = new RegExp(
    `^(?:${signIn}|next|continue|submit|go|enter|verify|proceed|weiter|fortfahren|suivant|continuer|siguiente|continuar|avanti|continua|seguinte|volgende|doorgaan)\\b`, "i",
  );
  const leadsAway = new RegExp(
    "forgot|sign ?up|register|create|show|hide|reset|cancel|back|passkey|trouble|subscribe|vergessen|registrier|erstellen|anlegen|zurück|abbrechen|anzeigen|"
      + "abonnieren|oublié|inscri|créer|annuler|retour|afficher|abonner|olvid|reg[ií]str|crear|cancelar|volver|mostrar|suscri|dimenticat|\\bcrea\\b|annulla|"
      + "esqueci|cadastr|criar|vergeten|annuleren|aanmaken|"
      + `(?<![.\\w])(?:with|via|mit|avec|con|com|met) (?!e-?mail|correo|courriel|user|benutzer|${aPassword})`,
    "i",
  );
  const findSubmit = (field: HTMLInputElement) => {
    const isSubmit = (element: Element) => !element.matches("a, [role=link]") && (element as HTMLButtonElement).type === "submit";
    // Without a form: whatever lies closest around the field and holds a button.
    for (let around: Node | null = field.form ?? parentOf(field); around; around = parentOf(around)) {
      const container = around;
      const near = buttons.filter((button) => isInside(button, container) && !leadsAway.test(wordsOf(button).own));
      const found = near.find((button) => goesOn.test(wordsOf(button).own)) ?? near.find(isSubmit);
      if (found) return found;
      if (field.form && around !== field.form) break;
    }
    return undefined;
  };
  let submit = password ?? user ? findSubmit((password ?? user) as HTMLInputElement) : undefined;
  // A lone field for an address may be there for news as well.
  const isSignIn = password !== undefined || (submit && goesOn.test(wordsOf(submit).own)) || /username|webauthn/.test(user?.autocomplete ?? "");
  if (!isSignIn) user = submit = undefined;

  const usesPassword = new RegExp(
    `\\b(?:use|enter|type|try|with|via|mit|per|utiliser|avec|saisir|usar|con|introducir|ingresar|usa|com|gebruik|met)\\b.{0,24}\\b(?:${aPassword})|`
      + `\\b(?:${aPassword}) (?:instead|verwenden|nutzen|eingeben|gebruiken)\\b`,
    "i",
  );
  const isNoUse = /forgot|reset|change|create|without|show|new password|vergessen|zurücksetzen|ändern|anzeigen|ohne|oublié|modifier|olvid|cambiar|dimenticat|esqueci|vergeten/i;
  const passwordSwitch = password ? undefined : buttons.find((button) => {
    const { own } = wordsOf(button);
    return own.length < 80 && usesPassword.test(own) && !isNoUse.test(own);
  });
  const opensForm = new RegExp(`^(?:${signIn})(?: here| now)?$`, "i");
  const opener = password || user || passwordSwitch ? undefined : buttons.find((button) => opensForm.test(wordsOf(button).own));

  world.__vyraLoginUserEl = user;
  world.__vyraLoginPassEl = password;
  world.daravorLoginRepeatEl = repeat;
  world.__vyraLoginSubmitEl = submit;
  world.daravorLoginSwitch = passwordSwitch;
  world.daravorLoginOpener = opener;
  return {
    hasUserField: user !== undefined,
    needsUserName: user !== undefined && user.value.trim().toLowerCase() !== userName.trim().toLowerCase(),
    hasPasswordField: password !== undefined,
    hasRepeatField: repeat !== undefined,
    hasSubmit: submit !== undefined,
    canUsePassword: passwordSwitch !== undefined,
    canOpenForm: opener !== undefined,
  };
}
