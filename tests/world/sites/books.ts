/*
 * Serves a small bookkeeping site that leads from a start page through a customer search to a
 * single invoice. The sum owed stands on the invoice's page alone; the search results give names
 * and links.
 */
import type { Handler } from "../serve.ts";
import { page } from "./page.ts";

const invoices = [
  { id: 4711, customer: "Ana Smith", sum: "120.00" },
  { id: 4712, customer: "Ben Miller", sum: "75.50" },
  { id: 4713, customer: "Ana Jones", sum: "12.00" },
];

const menu = `<nav><a href="/invoices">Invoices</a> <a href="/reports">Reports</a></nav>`;
const search = `<form action="/invoices"><label>Customer <input name="customer"></label><button>Search</button></form>`;

/** A bookkeeping service: what it knows of a customer lies three pages deep. */
export const books: Handler = (request, response) => {
  response.setHeader("Content-Type", "text/html; charset=utf-8");
  const { pathname, searchParams } = new URL(request.url ?? "/", "http://books.test");
  const wanted = searchParams.get("customer");
  // The whole path must match, so /invoices/4711 is found and /invoices/9 falls through to the
  // start page.
  const invoice = invoices.find(({ id }) => pathname === `/invoices/${id}`);
  if (invoice) {
    const { id, customer, sum } = invoice;
    return void response.end(page(`Invoice ${id}`, `${menu}<h1>Invoice ${id}</h1><p>${customer} owes ${sum}</p><button>Print</button>`));
  }
  if (pathname === "/invoices") {
    // No customer in the query, as on a first visit, lists nothing, while an empty search field
    // lists all invoices. The match is partial and minds capitals: "Ana" finds 4711 and 4713,
    // "ana" nothing.
    const found = wanted === null ? [] : invoices.filter(({ customer }) => customer.includes(wanted));
    const rows = found.map(({ id, customer }) => `<li><a href="/invoices/${id}">${customer}</a></li>`);
    return void response.end(page("Invoices", `${menu}<h1>Invoices</h1>${search}<ul>${rows.join("")}</ul>`));
  }
  response.end(page("Books", `${menu}<h1>Books</h1><p>Choose what you want to see.</p>`));
};
