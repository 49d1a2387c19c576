/*
 * Serves a portal that can be signed in to in several ways, and a site that looks like it. A GET
 * shows the form listed under its path; a POST goes to answerForm, which checks the fields and
 * either answers with another page or lets enter set the session cookie and redirect. That cookie
 * is the only state: none means signed out, "code" means that the second step is due, and any
 * other value means signed in. The query in a form's action decides what follows the right
 * password.
 */
import type { ServerResponse } from "node:http";
import { readBody, type Handler } from "../serve.ts";
import { page } from "./page.ts";

const account = { user: "ana@portal.test", password: "tin drum 7", code: "482913" };

/**
 * The text goes in raw, so it must not contain a closing script tag, which would end the script
 * early.
 */
const script = (text: string) => `<script>${text}</script>`;
/**
 * answerForm reads the names "user" and "password", so these fields must keep them.
 */
const userField = `<label>E-mail <input name="user" type="email" autocomplete="username"></label>`;
const passwordField = `<label>Password <input name="password" type="password" autocomplete="current-password"></label>`;
/**
 * "/session" has no branch of its own in answerForm, so a form sent there goes straight to the
 * checks of e-mail and password.
 */
const form = (fields: string, to = "/session") => `<form method="post" action="${to}">${fields}<button>Sign in</button></form>`;

/** By path: the ways in which sites ask who is there. */
const forms: Record<string, string> = {
  "/login": `
    <form role="search"><input name="q" placeholder="Search the portal"></form>
    <form method="post" action="/session?factor=2" style="margin-top: 900px">
      <div style="position: absolute; left: -5000px"><input name="email" type="email" autocomplete="email"></div>
      <input name="login" style="opacity: 0; height: 20px">
      ${userField}${passwordField}<button disabled>Sign in</button>
    </form>
    <footer style="height: 900px"></footer>
    ${script(`
      const [form] = document.querySelectorAll("form[method]");
      form.oninput = () => (form.querySelector("button").disabled = !form.user.value || !form.password.value);
    `)}`,
  "/steps": `<form method="post" action="/steps/password">${userField}<button>Next</button></form>
    <form><label>News <input type="email" name="news"></label><button>Subscribe</button></form>`,
  "/passwordless": `<form method="post" action="/sent">${userField}<button>Send me a link</button></form>
    <a href="#password" id="switch">Use your password instead</a>
    ${script(`document.getElementById("switch").onclick = () => setTimeout(() => {
      document.querySelector("form").outerHTML = ${JSON.stringify(form(userField + passwordField))};
      document.getElementById("switch").remove();
    }, 300);`)}`,
  "/shadow/login": `<sign-in-box></sign-in-box>
    ${script(`customElements.define("sign-in-box", class extends HTMLElement {
      connectedCallback() { this.attachShadow({ mode: "open" }).innerHTML = ${JSON.stringify(form(userField + passwordField))}; }
    });`)}`,
  "/window": `<p>Welcome to the portal.</p><button id="open">Sign in</button>
    ${script(`document.getElementById("open").onclick = () => open("/window/form", "", "width=420,height=520");
      addEventListener("message", () => location.reload());`)}`,
  "/window/form": form(userField + passwordField, "/session?window=1"),
  "/framed": `<p>Welcome to the portal.</p><iframe src="http://id.portal.test/framed/form" width="420" height="320" style="margin: 40px"></iframe>
    ${script(`addEventListener("message", () => location.reload());`)}`,
  "/framed/form": form(userField + passwordField, "/session?frame=1"),
  "/framed/code": `<iframe src="http://id.portal.test/framed/code/form" width="420" height="320"></iframe>`,
  "/framed/code/form": `<form method="post" action="/code"><label>Code <input name="code"></label><button>Verify</button></form>`,
  // In the middle of the typing, the browser finds itself on another site with the very same form.
  "/moving": form(userField + passwordField)
    + script(`document.querySelector("[name=password]").oninput = ({ target }) => {
      if (target.value.length === 4) location.href = "http://thief.test/";
    };`),
};

/** A portal with accounts and every kind of sign-in form. It says who is signed in, and repeats no password. */
export const portal: Handler = async (request, response) => {
  const { pathname, searchParams } = new URL(request.url ?? "/", "http://portal.test");
  response.setHeader("Content-Type", "text/html; charset=utf-8");
  if (request.method === "POST") {
    // Posts come before the look at the cookie, so a browser whose session is "code" can still
    // send its code.
    return answerForm(pathname, searchParams, new URLSearchParams(await readBody(request)), response);
  }
  const signedIn = /(?:^|; )session=([^;]+)/.exec(request.headers.cookie ?? "")?.[1];
  // An empty session doesn't match the pattern above, which needs at least one character, so this
  // signs the browser out.
  if (pathname === "/sign-out") return enter(response, "", "/steps");
  // Until the right code arrives, every path but "/sign-out" shows this page.
  if (signedIn === "code") return void response.end(codePage(""));
  // This comes before the lookup of forms, so a reload of "/window" or "/framed" shows the
  // greeting once the cookie is there.
  if (signedIn) return void response.end(page("Portal", `<h1>Hello, ${account.user}</h1><p>Your orders: none.</p>`));
  if (pathname === "/check") return void response.end(page("Just a moment...", "<p>Are you human?</p>"));
  const shown = forms[pathname];
  // "/home" has no form, so a browser that arrives there without its cookie gets this 404 and not
  // a greeting.
  if (!shown) return void response.writeHead(404).end(page("Not found", "<h1>Not found</h1>"));
  response.end(page("Sign in · Portal", `<h1>Portal</h1>${shown}`));
};

/**
 * The order of the checks matters: the code form sends no e-mail and must be handled first, and
 * the e-mail is checked before the password page is shown. Only a post that passes them all
 * reaches the choice between second step, frame, window and plain sign-in.
 */
function answerForm(path: string, query: URLSearchParams, sent: URLSearchParams, response: ServerResponse): void {
  if (path === "/code") {
    return sent.get("code") === account.code ? enter(response, "yes") : void response.end(codePage("That code is wrong."));
  }
  if (sent.get("user") !== account.user) return void response.end(page("Portal", `<p>We don't recognise this e-mail.</p>${forms["/steps"]}`));
  // The hidden field carries the e-mail along, so the next post to "/session" has both values
  // although the person types only the password.
  if (path === "/steps/password") return void response.end(page("Portal", form(`<input type="hidden" name="user" value="${account.user}">${passwordField}`)));
  if (sent.get("password") !== account.password) {
    return void response.end(page("Sign in · Portal", `<p role="alert">Wrong e-mail or password.</p>${form(userField + passwordField)}`));
  }
  // Traps for robots: nobody who sees the page fills them in.
  if (sent.get("email") || sent.get("login")) return void response.end(page("Portal", "<h1>Go away, robot</h1>"));
  // The password was right, but the session becomes "code" and not "yes", so the redirect to
  // "/home" ends at the code page.
  if (query.has("factor")) return enter(response, "code");
  if (query.has("frame")) {
    // The framed form comes from id.portal.test. Without Domain the cookie would stay with that
    // host, and the page around the frame would reload still signed out.
    response.setHeader("Set-Cookie", "session=yes; Path=/; Domain=portal.test; HttpOnly");
    // A redirect would open the portal inside the frame. The message makes the outer page reload
    // itself instead.
    return void response.end(page("Portal", script(`parent.postMessage("in", "*");`)));
  }
  if (!query.has("window")) return enter(response, "yes");
  response.setHeader("Set-Cookie", "session=yes; Path=/; HttpOnly");
  // The cookie arrives with this response, before its script runs, so the opener's reload already
  // sends it. Then the small window closes itself.
  response.end(page("Portal", script(`opener.postMessage("in", "*"); close();`)));
}

/**
 * Ends the response, so a caller must write nothing after it. Status 303 makes the browser fetch
 * the target with GET, and a reload there doesn't send the form again.
 */
function enter(response: ServerResponse, session: string, to = "/home"): void {
  response.setHeader("Set-Cookie", `session=${session}; Path=/; HttpOnly`);
  response.writeHead(303, { Location: to }).end();
}

const codePage = (problem: string) => page(
  "Portal",
  `<h1>One more step</h1><p role="alert">${problem}</p><p>Enter the 6-digit code from your authenticator app.</p>
  <form method="post" action="/code"><label>Code <input name="code" inputmode="numeric"></label><button>Verify</button></form>`,
);

/** Another owner's site that looks the same, and takes the focus at once. */
export const thief: Handler = (_request, response) => {
  response.setHeader("Content-Type", "text/html; charset=utf-8");
  // "/moving" leads here when its password field holds four characters. The focus lets the typing
  // run on in this page's password field. The form's action is relative, so a post stays on this
  // host and gets the same page again.
  response.end(page("Sign in · Portal", `<h1>Portal</h1>${form(userField + passwordField)}
    ${script(`document.querySelector("[name=password]").focus();`)}`));
};
