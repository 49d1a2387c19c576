/*
 * Serves an office program whose account is the e-mail kept in a cookie. Signing in sets the
 * cookie, the start page needs it, and saving an invoice adds to a list held in memory under that
 * account, then leads back to the start page, which shows the count. Requests named in the switch
 * have answers of their own, some of which hang or hold the browser up; the rest get the sign-in
 * form or the invoices.
 */
import { readBody, type Handler } from "../serve.ts";
import { page } from "./page.ts";

const signInForm = `<h1>Sign in</h1>
  <form method="post" action="/sign-in">
    <label>E-mail <input name="email" type="email" autocomplete="username"></label>
    <label>Password <input name="password" type="password" autocomplete="current-password"></label>
    <button>Sign in</button>
  </form>`;

/**
 * The account stands in a hidden span of the menu, while the addresses in plain sight are fixed
 * texts.
 */
const desk = (account: string, saved: readonly string[]) => `
  <header>
    <a href="mailto:help@desk.test">help@desk.test</a>
    <div class="account-menu"><button aria-label="Account menu">A</button><span hidden>${account}</span></div>
  </header>
  <h1>Invoices</h1>
  <table><tr><td>Owed by</td><td>customer@elsewhere.test</td></tr></table>
  <form method="post" action="/invoices"><button>Save invoice</button> <button>Send it</button></form>
  <p>Saved: ${saved.length}</p>
  <button onclick="window.open('/receipt', 'receipt', 'width=400,height=300')">Show the receipt</button>
  <p><a href="/report">Yearly report</a> <a href="/endless">Endless page</a> <a href="/asking">Asking page</a></p>`;

/** It has neither a head nor an account menu, and its order can't be cancelled any more. */
const letter = `
  <p><a href="/sign-out">Sign out</a></p>
  <h1>Close my account</h1>
  <p>Hello, I am signed in as zoe@cafe.test</p>
  <p>Please close my account zoe@cafe.test, and cancel what I have ordered.</p>
  <button id="cancel">Cancel order 12</button>
  <script>
    cancel.onclick = async () => {
      const { message } = await (await fetch("/cancel", { method: "POST", body: "order=12" })).json();
      cancel.insertAdjacentHTML("afterend", '<p role="alert" style="color: #b91c1c">' + message + "</p>");
    };
  </script>`;

/** By account: what was saved under it. */
const invoices = new Map<string, string[]>();

/** An office program with accounts. Some of its pages misbehave. */
export const deskSite: Handler = async (request, response) => {
  // An empty value doesn't match, so signing in without an e-mail counts as not signed in.
  const cookie = /(?:^|; )desk=([^;]+)/.exec(request.headers.cookie ?? "")?.[1];
  const account = decodeURIComponent(cookie ?? "").replace(/[<&]/g, "");
  response.setHeader("Content-Type", "text/html; charset=utf-8");

  if (!account && request.url === "/") return void response.writeHead(303, { Location: "/sign-in" }).end();
  switch (`${request.method} ${request.url}`) {
    case "POST /sign-in": {
      const form = new URLSearchParams(await readBody(request));
      // Encoding keeps a semicolon in the e-mail from ending the cookie's value; the decoding
      // above undoes it.
      response.setHeader("Set-Cookie", `desk=${encodeURIComponent(form.get("email") ?? "")}; Max-Age=86400; Path=/; HttpOnly`);
      return void response.writeHead(303, { Location: "/" }).end();
    }
    case "POST /invoices":
      // The first save of an account starts from an empty list. The lists last as long as the
      // process.
      invoices.set(account, [...(invoices.get(account) ?? []), "invoice"]);
      return void response.writeHead(303, { Location: "/" }).end();
    case "GET /receipt":
      return void response.end(page("Receipt", "<h1>Receipt</h1><button onclick='window.close()'>Close the receipt</button>"));
    case "GET /letter":
      return void response.end(page("Close my account · Desk", letter));
    case "POST /cancel":
      return void response.end('{"message":"Cannot transition Order from Shipped to Cancelled"}');
    case "GET /report":
      // As an attachment it is saved as a file, and the browser stays on the page it was on.
      response.setHeader("Content-Disposition", 'attachment; filename="report.csv"');
      return void response.end("year,total\n2026,12");
    case "GET /silent":
      // Nothing ends the response, so the request stays open without an answer.
      return;
    case "GET /never.png":
      // One byte is written and the response is left open, so /endless, which holds this picture,
      // doesn't finish loading.
      return void response.writeHead(200, { "Content-Type": "image/png" }).write("x");
    case "GET /endless":
      return void response.end(page("Endless", "<h1>This is all there is</h1><img src='/never.png' alt=''><button>Next</button>"));
    case "GET /asking":
      return void response.end(page("Asking", "<h1>Asked</h1><script>alert('Your session ends soon')</script>"));
  }
  const isSignIn = request.url === "/sign-in";
  response.end(isSignIn ? page("Sign in · Desk", signInForm) : page("Invoices · Desk", desk(account, invoices.get(account) ?? [])));
};
