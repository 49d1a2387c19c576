/*
 * Checks in a real browser what a page tells of the account it is signed in to. Small pages are
 * written into a tab that stays at one shop's address, and a function of the in-page script is
 * then called by its name. The first table asks which texts are taken as signals, the second who
 * is signed in, the third whether anybody is.
 */
import { beforeAll, expect, it } from "vitest";
import { page, preparePage } from "../../../../tests/world/plain-browser.ts";
import type { PageScriptAnswer } from "#platform/page-script/to-page-script.ts";
import { callFunction } from "../call-function.ts";
import type { AccountSignals } from "./read-account-signals.ts";

/**
 * Neither a shared mailbox such as "help" nor of the shop's domain, so `isSitesOwn` doesn't
 * discard it.
 */
const ana = "ana@x.test";

preparePage();
beforeAll(async () => {
  await page.route("http://www.shop.test/", (route) => route.fulfill({ body: "", contentType: "text/html" }));
  await page.goto("http://www.shop.test/");
});

// Pages with the signals expected of them; an empty list means the address must not be taken for
// the owner's. In "Hello, <b>…</b>" the text node holds the address alone, so `isMarked` has to
// climb to the paragraph to find the greeting.
it.each([
  [`<header><a aria-label="Google Account: Ana (${ana})"><img></a></header>`, [`Google Account: Ana (${ana})`]],
  [`<header><a aria-label="Google-Konto: Ana (${ana})"><img></a></header>`, [`Google-Konto: Ana (${ana})`]],
  [`<header><a aria-label="Compte Google : Ana (${ana})"><img></a></header>`, [`Compte Google : Ana (${ana})`]],
  [`<div><p>${ana}</p><a href="/aus">Abmelden</a></div>`, [ana]],
  [`<main><p>Willkommen in unserem Laden, schreiben Sie an ${ana}</p></main>`, []],
  [`<nav><div class="user-menu"><button>A</button><ul hidden><li>${ana}</li></ul></div></nav>`, [ana]],
  [`<div><p>${ana}</p><a href="/out">Sign out</a></div>`, [ana]],
  [`<div><p>${ana}</p><a href="https://id.shop.test/logout">Sign out</a></div>`, [ana]],
  [`<header><p>Hello, <b>${ana}</b></p></header>`, [ana]],
  [`<h1>Hello, ${ana}</h1><p><a href="/sign-out">Sign out</a></p><ul><li>${"A lamp. ".repeat(40)}</li></ul>`, [`Hello, ${ana}`]],
  [`<div><b>Ana</b><span>${ana}</span><a>Settings</a><a>Bills</a><a href="/logout">出る</a></div>`, [ana]],
  [`<nav><p>Logged in as ${ana}</p></nav>`, [`Logged in as ${ana}`]],
  [`<style>body { max-width: 45rem; margin: 2rem auto }</style><header><div class="account-menu"><button>A</button><span hidden>${ana}</span></div></header><h1>Bills</h1>`, [ana]],
  // What people write.
  [`<main><h1>I am signed in as ${ana}</h1><p>Please close my account ${ana}</p></main>`, []],
  [`<div><a>Sign out</a></div><div><h2>Ticket 7</h2><p>Please close my account ${ana}</p></div>`, []],
  [`<article><header>Account ${ana}</header><a>Sign out</a></article>`, []],
  [`<p style="height:2000px">Ticket 7</p><header>Signed in as ${ana}</header><p style="height:2000px"></p><script>scrollTo(0, 2030)</script>`, []],
  [`<header style="position:sticky;top:0">Signed in as ${ana}</header><p style="height:2000px"></p><script>scrollTo(0, 900)</script>`, [`Signed in as ${ana}`]],
  [`<main><div><p>${ana}</p><a href="/logout">Sign out</a></div></main>`, []],
  [`<div><p>${ana}</p><a href="https://thief.test/">Sign out</a></div>`, []],
  [`<h1>Ticket 7</h1><header>Signed in as ${ana}</header><nav>Account ${ana}</nav>`, []],
  [`<header><h1>Please close my account ${ana}</h1></header><nav><a href="/tickets/7">Hello, I am ${ana}</a></nav>`, []],
  [`<main></main><aside class="user-info">Profile ${ana}</aside>`, []],
  [`<header>Questions? ${ana}</header>`, []],
  [`<header><a>My account</a> <a>Cart</a> <span>${ana}</span></header>`, []],
  [`<main><p>Welcome to our shop! Write to us: ${ana}</p><p>Questions about your account? ${ana}</p></main>`, []],
  [`<main><h1>Choose an account</h1><div>${ana}</div></main>`, []],
  [`<header class="account-bar"><a>Sign out</a> help@shop.test</header>`, []],
  [`<header><a href="mailto:${ana}" class="account">${ana}</a></header>`, []],
  [`<main><table><tr><td class="user-email">${ana}</td><td><a>Sign out</a></td></tr></table></main>`, []],
  [`<main><ul><li>From ${ana}: the profile photos</li></ul></main>`, []],
  [`<form><label>Account</label><input value="${ana}"><p>Account ${ana}</p></form>`, []],
  [`<nav><a>Sign out</a></nav><main><p>${"Long text. ".repeat(30)}</p><p>Write to ${ana}</p></main>`, []],
])("%s", async (html, signals) => {
  // Replaces the document but keeps its address. Scripts in the markup run, which the rows that
  // scroll rely on.
  await page.setContent(html);
  const answer = (await callFunction((script) => page.evaluate(script), "readAccountOnArrival", [])) as PageScriptAnswer<AccountSignals>;
  // The title and `isSignedIn` may be anything here, but the list has to match in full: an
  // additional signal fails the row.
  expect(answer).toMatchObject({ ok: true, value: { signals } });
});

// Text names the account, "" means there is only a way to sign out, null means nobody. A password
// field that shows gives null even beside a button that signs out.
it.each([
  [`<header>Signed in as ${ana}</header>`, `Signed in as ${ana}`],
  ["<a href=/session/log-out>出る</a><main>Tickets</main>", ""],
  ["<header><button>Sign out</button></header><form><input type=password></form>", null],
  ["<main><p>A letter</p><a href=/logout>Sign out</a></main>", null],
  ["<h1>Our shop</h1><a href=/about>About us</a>", null],
])("%s is signed in: %j", async (html, account) => {
  await page.setContent(html);
  expect(await callFunction((script) => page.evaluate(script), "readSignedIn", [])).toEqual({ ok: true, value: account });
});

// "Oak Ltd" has no "@", so it is never a signal: `isSignedIn` must come from the wording or from
// the link that signs out, and neither counts inside `main`.
it.each([
  ["<p>Signed in as Oak Ltd</p>", true],
  ["<header><a href=/logout>出る</a></header>", true],
  ["<main><p>I am signed in as Oak Ltd</p></main>", false],
  ["<h1>Our shop</h1><a href=/login>Sign in</a>", false],
])("%s knows somebody: %s", async (html, isSignedIn) => {
  await page.setContent(html);
  expect(await callFunction((script) => page.evaluate(script), "readAccountOnArrival", [])).toMatchObject({ value: { isSignedIn } });
});
