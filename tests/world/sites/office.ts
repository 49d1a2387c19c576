import type { Handler } from "../serve.ts";
import { page } from "./page.ts";

/** What the office calls its lists at the moment. */
let listName = "Invoices";

/** An office that renames its buttons: "/call-it/Bills". One of its pages has a password. */
export const office: Handler = (request, response) => {
  const { pathname } = new URL(request.url ?? "/", "http://office.test");
  listName = /^\/call-it\/(\w+)/.exec(pathname)?.[1] ?? listName;
  const menu = `<nav><a href="/list">${listName}</a> <a href="/profile">Profile</a></nav>`;
  const list = `<h1>List</h1><p><a href="/list/12">Ana Smith</a></p>
    <button onclick="this.after(' Sorted.')">Sort</button> <button onclick="this.after(' Printed.')">Print</button>`;
  const profile = `<h1>Profile</h1><button>Show more</button><label>New password <input type="password"></label>`;
  const pages: Record<string, string> = { "/list": list, "/list/12": "<h1>Client 12</h1>", "/profile": profile };
  response.setHeader("Content-Type", "text/html; charset=utf-8");
  response.end(page("Office", menu + (pages[pathname] ?? "<h1>Office</h1>")));
};
