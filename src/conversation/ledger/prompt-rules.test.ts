/*
 * Runs tables of prompts, hosts and links through the ledger's string rules and compares exact
 * results. Many rows set a wording that must count beside a near miss that must not, so loosening
 * a pattern for one row can break another. The tables go from the sites a prompt names or calls
 * off, to whether it stops, follows up or resumes, and end with the keys of videos. The functions
 * get plain strings and the rows pass nothing to each other, so a row can be added anywhere in its
 * table.
 */
import { describe, expect, it } from "vitest";
import { domainScopeOf, domainScopesOf, extractCancelledDomains, inferDomainScope, isInScope, mentionsDomainScope, namesScope } from "./domain-scope.ts";
import { extractResumedDomain, isFollowUpPrompt, isStopOrPivotPrompt } from "./prompt-intents.ts";
import { canonicalVideoKey } from "./video-key.ts";

it.each([
  ["QBO", "quickbooks"],
  ["app.qbo.intuit.com", "quickbooks"],
  ["www.lindbrook.com", "lindbrook.com"],
  ["fb.watch", "facebook_messenger"],
  ["mail.google.com", "gmail"],
  ["www.example.org", "example.org"],
  ["", ""],
])("gives %j the scope %j", (host, scope) => expect(domainScopeOf(host)).toBe(scope));

// The negation has to fall on visiting or using the site itself. Where it falls on a person, a
// record or one thing within the site, the list stays empty, because a single scope in it makes
// isStopOrPivotPrompt true. toEqual checks the order too: scopes come as the prompt names them,
// "quickbooks" before "github".
it.each([
  ["don't log into Jobber", ["jobber"]],
  ["I’m done with quickbooks, and dont open github.", ["quickbooks", "github"]],
  ["Stop. Open Jobber", []],
  ["why are you\nin facebook!", ["facebook_messenger"]],
  ["you were still trying to loggin back into QBO", ["quickbooks"]],
  ["and now logging back into Stripe again", ["stripe"]],
  ["log back into Stripe", []],
  ["don't forget the Jobber export", []],
  ["Ann is not in Jobber yet: add her, and leave a note in Messenger", []],
  ["cancel Ann's visit in Jobber", []],
  ["don't write to jason@gmail.com", []],
  ["we no longer work with Stripe", ["stripe"]],
  ["The customer did not pay the invoice in Stripe, send a reminder", []],
  ["He did not export it from Jobber", []],
  ["find the quotes that are not approved yet in Jobber", []],
  ["don't delete anything in Jobber", []],
  ["cancel my Stripe subscription", []],
  ["stop all ads for Pardell on Facebook", []],
  ["skip the intro and open Jobber", []],
  ["Drop the file into GitHub", []],
  ["stop working in Jobber and open Stripe", ["jobber"]],
  ["cancel my Jobber and Stripe subscriptions", []],
  ["why did you not find the client in Jobber?", []],
  ["why are you not using Jobber?", []],
  ["not this Stripe account, the other one", []],
  ["No, not my Gmail, the company Gmail", []],
  ["stop using Jobber, the new QuickBooks has it all", ["jobber"]],
  ["stop using Jobber, use my account in QuickBooks", ["jobber"]],
  ["stop using Jobber, my account is closed", ["jobber"]],
  ["not Stripe, the PayPal account", ["stripe"]],
  ["No more Instagram and never open tea.shop", ["instagram.com", "tea.shop"]],
  ["stop using müller.de", ["xn--mller-kva.de"]],
  ["I don't have a Stripe account yet, set one up", []],
  ["He's no longer in Jobber, is he?", []],
  ["Invoices 12 and 14 aren't in QuickBooks, enter them", []],
  ["stop GitHub from sending me emails", []],
  ["don't touch anything in QuickBooks, just look", []],
])("hears what %j calls off", (prompt, scopes) => expect(extractCancelledDomains(prompt)).toEqual(scopes));

it("reads a prompt with a pasted file at once", () => {
  // User CPU time, unlike the wall clock, does not grow while the machine is busy with other
  // processes.
  const start = process.cpuUsage();
  // Four letters repeated 50,000 times make one unbroken word of 200,000 characters behind the
  // sentence that counts.
  expect(extractCancelledDomains(`forget Stripe. ${"QUJD".repeat(50_000)}`)).toEqual(["stripe"]);
  // Some 10 ms; a pattern that begins anew at each letter takes half a minute.
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(2000);
});

it.each([
  ["check http://LocalHost:3020/login", "", "localhost:3020"],
  ["check the header", "http://127.0.0.1:80/x", "127.0.0.1:80"],
  ["check live site", "http://localhost:3000/", "localhost"],
  ["see the test server", "", "localhost"],
  ["not Jobber but GoHighLevel", "", "gohighlevel"],
  ["look at https://www.acme-tools.com/a", "", "acme-tools.com"],
  ["look at acme-tools.com.", "", "acme-tools.com"],
  ["look at acme-tools.com.au", "", "acme-tools.com.au"],
  ["send the invoice to jason@gmail.com", "https://secure.getjobber.com/", "jobber"],
  ["don't use Jobber", "https://secure.getjobber.com/", ""],
])("takes %j on %j to be about %j", (prompt, url, scope) => expect(inferDomainScope(prompt, url)).toBe(scope));

it.each([
  ["Booking", ["www.booking.com", "admin.booking.com"], "jobber.com"],
  ["AutoScout24", ["autoscout24.de"], "autoscout.de"],
  ["Deutsche Bank", ["meine.deutsche-bank.de"], "bank.de"],
  ["Amazon", ["amazon.de", "amazon.co.uk"], "amazonas.de"],
  ["Google", [], "google.com"],
  ["report.pdf", [], "report.com"],
])("takes %j for every site that is called so", (name, own, other) => {
  const scopes = domainScopesOf(name);
  // filter keeps the order, so this one comparison proves that the site's own hosts are in scope
  // and the lookalike is not. With no own hosts, as for "Google", even google.com has to stay out.
  expect([...own, other].filter((host) => scopes.some((scope) => isInScope(host, scope)))).toEqual(own);
  // every also holds for an empty list, so a name that yields no scopes passes here. The name in
  // the path of another site's address must not count as naming the site.
  expect(scopes.every((scope) => namesScope(`Now look at ${name}, please`, scope) && !namesScope(`See news.test/${name}`, scope))).toBe(true);
});

it("finds a scope by its other names", () => {
  expect(mentionsDomainScope("Messenger thread", "facebook_messenger")).toBe(true);
  // An underscore is a word character in a regular expression, so \b alone would find no end of
  // "jobber" here.
  expect(mentionsDomainScope("target jobber_all_entities", "jobber")).toBe(true);
  // Any string includes "", so a plain substring test would answer true for the empty scope.
  expect(mentionsDomainScope("anything", "")).toBe(false);
});

describe("a prompt", () => {
  // Two times false means a task of its own. "did you finish the invoices?" has 28 characters but
  // no word of work, so it is a follow-up; "did you export all the invoices?" is also past
  // shortestTask and holds "export", so it is a task.
  it.each([
    ["stop!?", true, false],
    ["stop it now", false, false],
    ["you are not working on that", true, false],
    ["don't open github", true, false],
    ["", false, true],
    ["Keep  going", false, true],
    ["did you finish the invoices?", false, true],
    ["did you export all the invoices?", false, false],
    ["is this right?", false, true],
    ["what about Walmart", false, true],
    ["update me", false, true],
    ["Update the opening hours on our website", false, false],
    ["When Ana writes, send her the price list", false, false],
    ["make the header blue", false, false],
    ["Here's a new task: make the header blue", true, false],
  ])("%j: stop or pivot %j, follow-up %j", (prompt, isStop, isFollowUp) => {
    expect([isStopOrPivotPrompt(prompt), isFollowUpPrompt(prompt)]).toEqual([isStop, isFollowUp]);
  });

  // The clause behind the wish is cut at punctuation followed by a space: "continue, then look at
  // github" leaves nothing, while the dot in "example.com" does not cut. After a wish ending in
  // "up" or "to" at most two words are looked at, so "Get back to Ana about the Stripe payout"
  // yields "Ana about" and no site.
  it.each([
    ["please resume the Jobber backup", "jobber"],
    ["go back to example.com, then rest", "example.com"],
    ["continue, then look at github", ""],
    ["don't go back to jobber", ""],
    ["look at jobber", ""],
    ["pick up the Jobber export where you left", "jobber"],
    ["continue with the invoices in Jobber", "jobber"],
    ["keep going with the Jobber export", "jobber"],
    ["Ok. Back to Jobber", "jobber"],
    ["I want my money back to Stripe", ""],
    ["Send my resume to Ana via Gmail", ""],
    ["Get back to Ana about the Stripe payout", ""],
  ])("%j resumes %j", (prompt, scope) => expect(extractResumedDomain(prompt)).toBe(scope));
});

describe("a video", () => {
  const reel = "https://m.facebook.com/reel/123_a/?mibextid=x&__tn__=y";
  // Encoding keeps the "?" and "&" of the inner link from being read as parts of the outer one.
  // Wrapped twice, a link shows that unwrapping goes on past the first layer.
  const search = (url: string) => `https://www.google.com/url?q=${encodeURIComponent(url)}`;
  // Text that is no address serves as its own key, and blank text gives "", which
  // recordWatchedVideo replaces with a numbered key.
  it.each([
    [reel, "facebook.com:reel:123_a"],
    [`https://l.facebook.com/l.php?u=${encodeURIComponent(reel)}`, "facebook.com:reel:123_a"],
    [search(search("https://youtu.be/Ab-1?si=z")), "youtube:Ab-1"],
    ["https://www.youtube.com/watch?t=9&v=Ab-1", "youtube:Ab-1"],
    ["https://fb.watch/xYz/?ref=share", "fb.watch:xYz"],
    ["https://tiktok.com/@a/video/7/?utm_source=b&lang=en#c", "tiktok.com/@a/video/7?lang=en"],
    ["not a link", "not a link"],
    ["  ", ""],
  ])("%s has the key %s", (address, key) => expect(canonicalVideoKey(address)).toBe(key));
});
