/*
 * Shows a sign-in form or the list of lamps, depending on the account cookie. A right password
 * sets that cookie and redirects to "/", where the same handler reads it back and greets the
 * owner. The server remembers nobody: the cookie is all the state.
 */
import { readBody, type Handler } from "../serve.ts";
import { page } from "./page.ts";

const password = "correct horse";
const products = Array.from({ length: 120 }, (_, index) => `Lamp ${index + 1}`);

const signInForm = page(
  "Sign in · Shop",
  `<h1>Shop</h1>
  <form method="post" action="/sign-in">
    <label>E-mail <input name="email" type="email" autocomplete="username" required></label>
    <label>Password <input name="password" type="password" autocomplete="current-password" required></label>
    <button>Sign in</button>
  </form>`,
);

/** A shop with accounts: signing in sets a cookie that lasts, and the front page greets its owner. */
export const shop: Handler = async (request, response) => {
  // The start or "; " before the name keeps a cookie such as "myaccount" from matching. An empty
  // value counts as signed out.
  const account = /(?:^|; )account=([^;]+)/.exec(request.headers.cookie ?? "")?.[1];
  response.setHeader("Content-Type", "text/html; charset=utf-8");

  if (request.method === "POST" && request.url === "/sign-in") {
    const form = new URLSearchParams(await readBody(request));
    if (form.get("password") !== password) return void response.writeHead(403).end(page("Wrong password", "<h1>Wrong password</h1>"));
    // Encoding keeps semicolons out of the cookie, and the greeting decodes it again. 86400
    // seconds are one day.
    response.setHeader("Set-Cookie", `account=${encodeURIComponent(form.get("email") ?? "")}; Max-Age=86400; Path=/; HttpOnly`);
    return void response.writeHead(303, { Location: "/" }).end();
  }
  if (request.url === "/sign-out") {
    response.setHeader("Set-Cookie", "account=; Max-Age=0; Path=/");
    return void response.writeHead(303, { Location: "/" }).end();
  }
  if (!account) return void response.end(signInForm);
  response.end(
    page(
      "Lamps · Shop",
      `<h1>Hello, ${decodeURIComponent(account).replace(/[<&]/g, "")}</h1>
      <p><a href="/sign-out">Sign out</a></p>
      <ul>${products.map((name) => `<li>${name}</li>`).join("")}</ul>`,
    ),
  );
};
