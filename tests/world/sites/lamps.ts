/*
 * Serves a back office as one HTML page, and its orders as JSON under /api/orders. The page's
 * script fetches the orders at once and again every 300 ms and builds the table body anew, so row
 * elements held from before are no longer in the page. It also puts one visit into an IndexedDB
 * store when the database is first made.
 */
import type { Handler } from "../serve.ts";

/**
 * The table draws id, customer name and total; the other fields are found only in the JSON. The
 * name also makes the link: "Ana Smith" leads to /customers/ana-smith.
 */
const orders = [
  { id: 1, customer: { name: "Ana Smith", email: "ana@home.test" }, lines: [{ product: "Desk lamp", count: 2 }], total: 58, paid: true, orderedAt: "2026-03-01" },
  { id: 2, customer: { name: "Ben Miller", email: "ben@work.test" }, lines: [{ product: "Floor lamp", count: 1 }], total: 120, paid: false, orderedAt: "2026-03-04" },
];

/** The back office of a shop: it fetches its orders, and keeps what was looked at in the browser. */
const office = `<!doctype html>
<html lang="en">
<head>
<title>Ana Smith · Lamps</title>
<style>
  body { margin: 0; font: 15px Georgia, serif; background: #fff8ec; color: #3b2a1a; }
  nav { display: flex; gap: 16px; padding: 12px 24px; background: #8c2f39; }
  nav a { color: #ffe8d6; }
  main { padding: 24px; }
  button { padding: 8px 14px; border: 0; border-radius: 6px; background: #e9a23b; font: 600 14px Verdana; }
  td, th { padding: 6px 16px 6px 0; text-align: left; border-bottom: 1px solid #d8c3a5; }
</style>
</head>
<body>
<nav><a href="/orders">Orders</a> <a href="/customers">Customers</a> <a href="/products">Products</a></nav>
<main>
  <h1>Orders</h1>
  <p><button>New order</button> <input placeholder="Search orders"></p>
  <table><thead><tr><th>Number</th><th>Customer</th><th>Total</th></tr></thead><tbody></tbody></table>
</main>
<script>
  const show = async () => {
    const { data } = await (await fetch("/api/orders?page=1")).json();
    document.querySelector("tbody").innerHTML = data.map(({ id, customer, total }) =>
      "<tr><td>" + id + "</td><td><a href='/customers/" + customer.name.toLowerCase().replace(" ", "-") + "'>" + customer.name + "</a></td><td>" + total + "</td></tr>").join("");
  };
  show();
  setInterval(show, 300);
  const opening = indexedDB.open("lamps", 1);
  opening.onupgradeneeded = () => opening.result.createObjectStore("visits", { keyPath: "id" }).put({ id: 1, customer: "Ana Smith", at: "2026-03-05" });
</script>
</body>
</html>`;

export const lamps: Handler = (request, response) => {
  // Just the start of the URL counts, so the page's ?page=1 is accepted but picks nothing: all
  // orders come back.
  const isData = request.url?.startsWith("/api/orders");
  response.setHeader("Content-Type", isData ? "application/json" : "text/html; charset=utf-8");
  // This total is the number of orders, here 2, unlike the total inside an order.
  response.end(isData ? JSON.stringify({ total: orders.length, data: orders }) : office);
};
