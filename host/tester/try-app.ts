/*
 * Tries out a running app in a hidden page and reports which pages, links, buttons and forms fail.
 * Addresses wait in a queue and are opened one by one, and pages that open add their links to it;
 * after that the parts are pressed in three rounds, with newly found addresses opened after each.
 * A press is judged by the page before and after it, together with the news that TrialPage
 * gathered meanwhile, so that news has to be taken before another call clears it. Failures end up
 * in `faults`, and what a test can't fairly judge in `untried`.
 */
import type { AppFault, AppTrial } from "#common/operations/tester-operations.ts";
import { oneLine } from "#common/text/one-line.ts";
import { shorten } from "#common/text/shorten.ts";
import { findLostFields } from "./lost-fields.ts";
import { findMisled, type FollowedLink } from "./misled-links.ts";
import type { SealedApp } from "./sealed-app.ts";
import type { FailedAnswer, PageNews, PagePart, SeenPage, TrialPage } from "./trial-page.ts";

/**
 * Counted by addresses taken from the queue, left out or not: the 61st is listed as untried
 * without a visit.
 */
const mostPages = 60;
/** Lists can be sorted and filtered in countless ways. */
const mostOfOnePage = 6;
/** A part that comes up only after others were pressed. */
const deepest = 3;
/** No app has a page there. */
const nowhere = "/vyra-qa-no-such-page";
const sentForm = "The data that was made up for the test was refused";

/**
 * The keys also decide what counts as a file: a failed answer of a type in here is never taken for
 * a refusal of made-up data.
 */
const kindsOfFile: Readonly<Record<string, string>> = {
  Image: "A picture", Stylesheet: "A file with the page's design", Font: "A typeface", Media: "A film or a sound", Script: "A part of the page's program",
};

interface TrialLimits {
  /** When it has to end, by `performance.now()`. */
  deadline: number;
  /** Some of its data didn't come along. */
  lacksData: boolean;
}

interface Way {
  /** The page where it begins. */
  path: string;
  /**
   * Pressed in this order after opening the path; an empty list stands for the page as it loads.
   */
  parts: PagePart[];
}

/** Opens every page of an app, follows its links, and uses each button and form. */
export async function tryApp(app: SealedApp, page: TrialPage, routes: readonly string[], limits: TrialLimits): Promise<AppTrial> {
  return new Trial(app, page, limits).run(routes);
}

class Trial {
  readonly #app: SealedApp;
  readonly #page: TrialPage;
  readonly #limits: TrialLimits;
  /**
   * A page gets in only once `#open` has found no reason to stop, so one that is missing or fails
   * outright is never pressed through.
   */
  readonly #pages = new Map<string, SeenPage>();
  /** How much had been changed by forms and buttons when a page was read last. */
  readonly #readAt = new Map<string, number>();
  /**
   * Goes up in `#use` for a form, and for a button that sent something or altered what the page
   * keeps in the browser. A page whose `#readAt` differs from it may show something new by now.
   */
  #changes = 0;
  readonly #missingFiles = new Set<string>();
  readonly #links = new Map<string, SeenPage["links"]>();
  readonly #followed: FollowedLink[] = [];
  /** Addresses to open, and from where they are known. */
  readonly #waiting = new Map<string, { from: string; label: string }>();
  /**
   * Also holds the addresses that were left out for lack of time or for the page limit, so they
   * aren't queued again and count as known for route patterns.
   */
  readonly #opened = new Set<string>();
  /** As links write them: many a server knows a page only with the slash at its end, or only without. */
  readonly #addresses = new Map<string, string>();
  /** Parts by their kind and words: what stands on each page is used once before anything is used again. */
  readonly #used = new Set<string>();
  readonly #result: AppTrial = { pages: [], buttons: 0, forms: 0, faults: [], untried: [] };
  #missing = "";

  constructor(app: SealedApp, page: TrialPage, limits: TrialLimits) {
    this.#app = app;
    this.#page = page;
    this.#limits = limits;
  }

  async run(routes: readonly string[]): Promise<AppTrial> {
    await this.#page.visit(this.#at(nowhere));
    const missing = await this.#page.read();
    this.#missing = wordsOf(missing);
    // The first page is queued first and so opened first, because `#isMissing` needs it for
    // comparison. Routes with a `:` or `*` can't be opened as they stand and depend on a link to
    // an address that fits them.
    for (const route of ["/", ...routes.filter((path) => !/[:*]/.test(path))]) this.#expect(route, { from: "", label: "" });
    await this.#openAll();
    for (const route of routes.filter((path) => /[:*]/.test(path) && !this.#isKnown(path))) this.#leaveOut(route, "the page", "no link leads there");
    for (const { link, shown, at } of findMisled(this.#followed, [...this.#pages.values()])) {
      this.#fault(at, `“${nameOf(link)}” leads to the page of “${shown}”`, [`Open ${link.from}`, `Press “${link.label || nameOf(link)}”`, `The page ${link.path} shows “${shown}”`]);
    }

    // Comes after the first opening, so that pages could still read from other servers until here.
    // From now on such a request is refused and noted in `kept`, which makes `#use` leave the part
    // out instead of blaming it.
    this.#page.isActing = true;
    // What was put into a cart shows in there only afterwards.
    for (const [round, isNew] of [true, true, false].entries()) {
      // The first round visits only pages with parts that are new to the whole app. The second
      // does the same, but also reads pages again that may have changed since. The third uses
      // parts that were skipped because another page had one with the same words.
      for (const path of [...this.#pages.keys()]) {
        // Only `#useParts` writes `#readAt`, so a page that it hasn't been to yet counts as
        // unknown from the second round on, even if nothing was changed.
        const isKnown = round === 0 || this.#readAt.get(path) === this.#changes;
        const offersMore = this.#pages.get(path)?.parts.some((part) => !this.#isUsed({ path, parts: [] }, part, isNew));
        if (offersMore || !isKnown) await this.#useParts({ path, parts: [] }, isNew);
      }
      // Pages found by pressing get their own turn in the next round; those found in the third are
      // opened but not pressed through.
      await this.#openAll();
    }
    // One page may have two addresses: "/teas/3.html" is "/teas/3".
    const names = new Map<string, string>();
    // The address that comes first gives the name for both: if "/teas/3.html" was opened before
    // "/teas/3", both become "/teas/3.html". Faults and untried parts go through the same map, so
    // they match the list of pages.
    const nameOfPage = (path: string) => {
      const plain = path.replace(/(?:(?<=\/)index)?\.html?(?=$|\?)/, "");
      if (!names.has(plain)) names.set(plain, path);
      return names.get(plain) ?? path;
    };
    const pages = [...new Set([...this.#pages.keys()].map(nameOfPage))];
    const named = <Part extends { page: string }>(part: Part): Part => ({ ...part, page: nameOfPage(part.page) });
    return { ...this.#result, pages, faults: this.#result.faults.map(named), untried: this.#result.untried.map(named) };
  }

  get #isOver(): boolean {
    return performance.now() > this.#limits.deadline;
  }

  #at(path: string): string {
    return new URL(this.#addresses.get(path) ?? path, this.#app.url).href;
  }

  #isKnown(route: string): boolean {
    const pattern = new RegExp(`^${route.replace(/[.+?^${}()|[\]\\]/g, "\\$&").replace(/:[^/]+/g, "[^/]+").replace(/\\?\*/g, ".*")}/?$`);
    return [...this.#opened].some((path) => pattern.test(path.replace(/\?.*/, "")));
  }

  #expect(path: string, known: { from: string; label: string }): void {
    const address = withoutSlash(path);
    const [page = "", query] = address.split("?");
    // Opened and waiting addresses count together: with six of "/teas?…" known, a seventh is
    // dropped without being listed as untried. An address without a query is never held back by
    // this.
    const isOneOfMany = query !== undefined && [...this.#opened, ...this.#waiting.keys()].filter((other) => other.startsWith(`${page}?`)).length >= mostOfOnePage;
    if (!isOneOfMany && !this.#opened.has(address) && !this.#waiting.has(address)) this.#waiting.set(address, known);
    // How a link writes the address wins over how a route does, since the link is what somebody
    // would really follow.
    if (known.from || !this.#addresses.has(address)) this.#addresses.set(address, path);
  }

  async #openAll(): Promise<void> {
    // Takes the oldest entry anew each time, so addresses that `#open` adds on the way are reached
    // in the same loop, in the order in which they were found.
    for (let [next] = this.#waiting; next; [next] = this.#waiting) {
      const [path, known] = next;
      this.#waiting.delete(path);
      // Has to be noted before opening, or a page that links to itself would be queued again.
      this.#opened.add(path);
      if (this.#isOver) this.#leaveOut(path, "the page", "there was no time left");
      else if (this.#opened.size > mostPages) this.#leaveOut(path, "the page", `only the first ${mostPages} pages are opened`);
      else await this.#open(path, known);
    }
  }

  async #open(path: string, { from, label }: { from: string; label: string }): Promise<void> {
    // The app's list of refusals only gets longer here; remembering its length tells later which
    // of them belong to this visit.
    const refusedBefore = (await this.#app.refused()).length;
    const { status, error } = await this.#page.visit(this.#at(path));
    const news = this.#page.takeNews();
    const way = from ? [`Open ${from}`, `Press “${label || path}”`] : [`Open ${path}`];
    const needs = news.kept[0] ?? (await this.#needsOf(refusedBefore));
    // A known need only excuses a page that really fails. One that opens well in spite of it is
    // judged like any other.
    if (needs && (error || status >= 500 || news.errors.length > 0)) return this.#leaveOut(path, "the page", `it needs ${needs}`);
    if (error) return this.#fault(path, `The page doesn't open: ${error}`, way);
    if (status === 401 || status === 403) return this.#leaveOut(path, "the page", "it opens only for somebody who is signed in");
    const seen = await this.#page.read();
    const isMissing = status === 404 || status === 410 || (status < 400 && this.#isMissing(seen));
    // Without a link, somebody only takes it for a page.
    if (isMissing && !from && path !== "/") return;
    if (isMissing) return this.#fault(path, from ? `The link “${label || path}” on ${from} leads nowhere` : "The app shows no first page", way);
    if (status >= 400) return this.#fault(path, `The page fails with status ${status}: ${shorten(seen.text, 200)}`, way);
    for (const message of news.errors) this.#fault(path, `The page runs into an error: ${message}`, way);
    this.#noteMissingFiles(path, news, way);
    for (const answer of await this.#broken(news.failed.filter(({ type }) => type !== "Document"))) this.#fault(path, `The page asks for something that fails: ${answer}`, way);
    // Asking for "/orders" and ending at "/login" with a password field means it is locked. A page
    // that has such a field at its own address is kept.
    if (withoutSlash(seen.path) !== path && seen.asksForPassword) return this.#leaveOut(path, "the page", "it opens only for somebody who is signed in");
    this.#pages.set(path, seen);
    this.#noteLinks(path, seen);
  }

  /** What it has wanted to reach since then, and a copy may not; "" for nothing. */
  async #needsOf(refusedBefore: number): Promise<string> {
    const [wanted] = (await this.#app.refused()).slice(refusedBefore);
    // A fresh refusal names the cause best. The other two hold for the whole trial, so they are
    // given even when nothing was refused since then.
    return wanted ?? this.#app.missing ?? (this.#limits.lacksData ? "data that lies outside of the project" : "");
  }

  /** An app of one page answers everywhere; what it shows at an address without a page tells. */
  #isMissing(seen: SeenPage): boolean {
    const home = this.#pages.get("/");
    // If the first page shows the same words as the made-up address, the words prove nothing, and
    // no page is called missing because of them.
    return this.#missing !== "" && wordsOf(seen) === this.#missing && home !== undefined && wordsOf(home) !== this.#missing;
  }

  #noteLinks(from: string, { links }: SeenPage): void {
    for (const { path, label } of links) this.#expect(path, { from, label });
    this.#links.set(from, links);
    // Goes through the links of all pages again, because a link is often noted before the page it
    // leads to has been opened. `isNoted` keeps these repeated passes from adding one twice.
    for (const [origin, some] of this.#links) {
      for (const link of some) {
        const page = this.#pages.get(withoutSlash(link.path));
        const isNoted = this.#followed.some((one) => one.from === origin && one.path === link.path && one.about === link.about);
        if (page && !isNoted) this.#followed.push({ from: origin, ...link, page });
      }
    }
  }

  /** `isNew`: only what hasn't been used on any page. */
  async #useParts(way: Way, isNew: boolean): Promise<void> {
    // In the rounds for new parts it goes on after the deadline, so that what is left gets listed
    // as untried. The last round has nothing to add to that list.
    if (this.#isOver && !isNew) return;
    let seen = await this.#goTo(way);
    if (!seen) return;
    this.#noteLinks(way.path, seen);
    // Only the page as it loads is stored. What shows after some presses would otherwise pass for
    // the page itself.
    if (way.parts.length === 0) {
      this.#pages.set(way.path, seen);
      this.#readAt.set(way.path, this.#changes);
    }
    // Runs over the parts of the first reading, even when `seen` is emptied or replaced below.
    for (const part of seen.parts) {
      if (this.#isUsed(way, part, isNew)) continue;
      const { general, own } = namesOfUse(way, part);
      this.#used.add(general);
      if (this.#isOver) {
        this.#leaveOut(way.path, nameOfPart(part), "there was no time left");
        continue;
      }
      this.#used.add(own);
      // `seen` is null once a part has changed the page; the way is then gone again from its
      // start, so that each part meets the page in the state where it was found.
      seen ??= await this.#goTo(way);
      if (!seen) return;
      const after = await this.#use(way, part);
      // What has changed nothing leaves the page as it was.
      if (after && after.path === seen.path && after.text === seen.text && after.fields === seen.fields) continue;
      // Kept aside because `seen` is emptied next, while the keys from before are still needed to
      // tell which parts are new.
      const before: SeenPage = seen;
      seen = null;
      if (!after) continue;
      this.#noteLinks(way.path, after);
      const isOther = after.parts.some(({ key }) => !before.parts.some((known) => known.key === key));
      // With `deepest` at 3, a way holds at most two parts, and what is pressed at its end is the
      // third. A press that leads to another page isn't pursued here, as that page gets its own
      // turn through its links.
      if (isOther && after.path === before.path && way.parts.length + 1 < deepest) await this.#useParts({ path: way.path, parts: [...way.parts, part] }, true);
    }
  }

  #isUsed(way: Way, part: PagePart, isNew: boolean): boolean {
    const { general, own } = namesOfUse(way, part);
    return this.#used.has(own) || (isNew && this.#used.has(general));
  }

  async #goTo({ path, parts }: Way): Promise<SeenPage | null> {
    const { error } = await this.#page.visit(this.#at(path));
    if (error) return null;
    // The parts are really used again, but not counted or judged. If one of them can't be found
    // any more, the whole way is given up.
    for (const part of parts) if (!(await this.#page.use(part))) return null;
    this.#page.takeNews();
    return this.#page.read();
  }

  /** Gives the page afterwards. */
  async #use(way: Way, part: PagePart): Promise<SeenPage | null> {
    const { path } = way;
    const refusedBefore = (await this.#app.refused()).length;
    const used = await this.#page.use(part);
    if (!used) return null;
    const { before, deafFields, pickyFields } = used;
    // Taken before `#broken`, which may ask the server again through the page and throws away the
    // news of that.
    const news = this.#page.takeNews();
    const after = await this.#page.read();
    const isForm = part.kind === "form";
    this.#result[isForm ? "forms" : "buttons"] += 1;
    if (isForm || before.kept !== after.kept || news.sent.length > 0) this.#changes += 1;
    const name = nameOfPart(part);
    const steps = [`Open ${path}`, ...[...way.parts, part].map((one) => (one.kind === "form" ? `Fill in the form and press “${one.label}”` : `Press “${one.label}”`))];
    const [outside] = [...news.kept, ...(await this.#app.refused()).slice(refusedBefore)];
    const needs = await this.#needsOf(refusedBefore);
    // Has to come before `#broken`: it takes the missing files out of `news.failed`, which would
    // otherwise be blamed on the part that was pressed.
    this.#noteMissingFiles(after.path, news, steps);
    const faults = [...news.errors, ...(await this.#broken(news.failed))];
    const [lost] = isForm ? findLostFields(used, news, after) : [];
    // The order decides, as only the first case that fits is reported. What the test itself holds
    // back comes before the errors, because it may have caused them; that nothing happened is
    // considered only after errors and refusals.
    if (needs && !outside && news.failed.some(({ status }) => status >= 500)) this.#leaveOut(path, name, `it needs ${needs}`);
    else if (outside) this.#leaveOut(path, name, `it wants to reach ${outside}, which a test may not`);
    else if (faults[0]) this.#fault(path, `${name} doesn't work: ${faults[0]}`, steps);
    else if (deafFields.length > 0) this.#fault(path, `${name}: “${deafFields[0]}” doesn't take what is typed`, steps);
    else if (isForm && pickyFields.length > 0) this.#leaveOut(path, name, `${sentForm}: ${pickyFields.join(", ")}`);
    else if (news.failed.some(isRefusal)) this.#leaveOut(path, name, `${sentForm} (${news.failed.find(isRefusal)?.status})`);
    else if (isForm && isUnmoved(before, after, news)) this.#fault(path, `${name} does nothing: nothing is sent, and the page stays as it was`, steps);
    else if (after.path !== before.path && this.#isMissing(after)) this.#fault(path, `${name} leads to ${after.path}, where there is no page`, steps);
    else if (lost) this.#fault(path, `${name} loses what is typed into “${lost}”: other fields arrive, this one doesn't`, steps);
    else if (!isForm && !news.hasLoaded && isUnmoved(before, after, news) && (await this.#page.isStill(part))) return this.#tryBesideOthers(way, part, steps);
    else if (after.path === before.path) return this.#useAgain(way, part, steps);
    return after;
  }

  /** Many a button only takes back what the one beside it does. */
  async #tryBesideOthers(way: Way, part: PagePart, steps: string[]): Promise<SeenPage | null> {
    // A "−" at zero does nothing until "+" was pressed. So each neighbour is used first and then
    // the part again, and it's a fault only if it stays still after every one of them.
    for (const other of await this.#page.neighbours(part)) {
      const isUsed = (await this.#page.use(other)) && (await this.#page.use(part));
      // `use` clears the news just before its click, so this tells only of the part itself and not
      // of its neighbour.
      const { hasActed, hasLoaded } = this.#page.takeNews();
      // Null makes `#useParts` load the page anew, since the neighbours may have changed it.
      if (!isUsed || hasActed || hasLoaded || !(await this.#page.isStill(part))) return null;
    }
    this.#fault(way.path, `${nameOfPart(part)} does nothing: nothing is sent, and the page stays as it was`, steps);
    return this.#page.read();
  }

  /** What works once may have left something behind that it can't deal with. */
  async #useAgain(way: Way, part: PagePart, steps: string[]): Promise<SeenPage | null> {
    const refusedBefore = (await this.#app.refused()).length;
    if (await this.#page.use(part)) {
      const news = this.#page.takeNews();
      this.#noteMissingFiles(way.path, news, steps);
      const [error] = [...news.errors, ...(await this.#broken(news.failed))];
      // Data that is lacking holds for the whole trial, so in that case no second use is ever
      // reported as a fault.
      const isHeld = news.kept.length > 0 || (await this.#needsOf(refusedBefore)) !== "";
      if (error && !isHeld) this.#fault(way.path, `${nameOfPart(part)} works only once. The second time: ${error}`, [...steps, "Do the same again"]);
    }
    return this.#page.read();
  }

  /** They are the page's fault, whatever was pressed there. */
  #noteMissingFiles(path: string, news: PageNews, steps: string[]): void {
    const isMissing = ({ type, status }: FailedAnswer) => type in kindsOfFile && (status === 404 || status === 410);
    const found = new Map<string, string[]>();
    // A file is reported once in the whole trial, at the page where it was first missed. Three
    // pictures missing on one page make one fault: the first by its path, "and 2 more on the same
    // page".
    for (const { url, type } of news.failed.filter(isMissing)) {
      const { pathname } = new URL(url);
      if (!this.#missingFiles.has(pathname)) found.set(type, [...(found.get(type) ?? []), pathname]);
      this.#missingFiles.add(pathname);
    }
    for (const [type, [first, ...others]] of found) {
      this.#fault(path, `${kindsOfFile[type]} is missing: ${first}${others.length > 0 ? `, and ${others.length} more on the same page` : ""}`, steps);
    }
    // Also takes out those reported earlier, so they don't come back as a fault of some button.
    news.failed = news.failed.filter((answer) => !isMissing(answer));
  }

  /** What of these is the app's fault, in words. It may well refuse what was made up. */
  async #broken(answers: readonly FailedAnswer[]): Promise<string[]> {
    const found: string[] = [];
    for (const { method, url, status, type } of answers) {
      const { pathname } = new URL(url);
      const isFile = type === "Document";
      if (status >= 500) found.push(`the server fails with status ${status} at ${method} ${pathname}`);
      else if (status === 405 || ((status === 404 || status === 410) && (isFile || (await this.#isNowhere(url, method, status))))) found.push(`there is nothing at ${method} ${pathname} (status ${status})`);
    }
    return [...new Set(found)];
  }

  /** Whether the server answers just so wherever nothing is. Else it says that a record isn't there. */
  async #isNowhere(url: string, method: string, status: number): Promise<boolean> {
    // The query is cut off first, so that the ending joins the path: "/api/teas/7?full=1" is
    // compared with "/api/teas/7-vyra-qa".
    const other = new URL(`${url.replace(/[?#].*/, "")}-vyra-qa`);
    // The request is really made again at the same address, with `{}` as its body unless it is a
    // GET or HEAD.
    const [here, there] = [await this.#page.ask(url, method), await this.#page.ask(other.href, method)];
    // Takes out what differs only because of the address. "Cannot GET /api/teas/7" becomes the
    // same as the answer for the made-up neighbour, so nothing is there; "No tea 7" and "No tea
    // 7-vyra-qa" stay different, so it's only the record that is missing.
    const plain = (text: string, { pathname }: URL) => oneLine(text.replaceAll(pathname, "").replace(/[\d.]+/g, ""));
    return here.status === status && there.status === status && plain(here.text, new URL(url)) === plain(there.text, other);
  }

  #fault(page: string, title: string, steps: string[]): void {
    // Shortened before the comparison below, so two long messages that differ only in what was cut
    // off count as one. The first page and its steps are kept.
    const fault: AppFault = { page, title: shorten(oneLine(title), 400), steps };
    // The same error on each page is one fault.
    if (!this.#result.faults.some((known) => known.title === fault.title)) this.#result.faults.push(fault);
  }

  #leaveOut(page: string, part: string, reason: string): void {
    // Pages are listed one by one, but a part with the same name and reason only once, even if it
    // stands on many pages.
    const isKnown = this.#result.untried.some((one) => one.part === part && one.reason === reason && (part !== "the page" || one.page === page));
    if (!isKnown) this.#result.untried.push({ page, part, reason });
  }
}

function namesOfUse({ path, parts }: Way, part: PagePart): { general: string; own: string } {
  // `general` is the same for a "Save" button on every page, while `own` ties it to its page and
  // to the parts pressed before it.
  return { general: `${part.kind} ${part.label}`, own: `${path} ${parts.map(({ key }) => key).join(" ")} ${part.key}` };
}

/** The app may well refuse what was made up. */
function isRefusal({ status, type }: FailedAnswer): boolean {
  return status >= 400 && !(type in kindsOfFile);
}

function withoutSlash(path: string): string {
  // "/teas/" becomes "/teas" and "/teas/?a=1" becomes "/teas?a=1"; a lone "/" stays, as nothing
  // stands before it.
  return path.replace(/(?<=[^/])\/(?=$|\?)/, "");
}

/** Without the address, which pages that are missing mostly name. */
function wordsOf({ text, path }: SeenPage): string {
  // "No page at /teas" read at "/teas" and the same sentence at another address both end as "No
  // page at", which makes them comparable.
  return path.split(/[/?]/).filter(Boolean).reduce((words, part) => words.replaceAll(part, ""), text).replace(/[/\s]+/g, " ").trim();
}

function isUnmoved(before: SeenPage, after: SeenPage, { hasActed, hasLoaded }: PageNews): boolean {
  // The query is ignored: a form that only turns "/search" into "/search?q=tea" and shows the same
  // text has not moved anything.
  const isSamePage = before.path.replace(/\?.*/, "") === after.path.replace(/\?.*/, "") && before.text === after.text && before.kept === after.kept;
  // Loading a page empties its fields, so after that a difference in them says nothing about the
  // part.
  return isSamePage && !hasActed && (hasLoaded || before.fields === after.fields);
}

function nameOfPart({ kind, label }: PagePart): string {
  return kind === "form" ? `The form with “${label}”` : `“${label}”`;
}

function nameOf({ label, about, names }: FollowedLink): string {
  // Prefers a name that isn't the link's own label: “More” in a card headed “Green tea” is called
  // “Green tea”.
  return shorten(names.find((name) => name !== label) ?? (about || label), 60);
}
