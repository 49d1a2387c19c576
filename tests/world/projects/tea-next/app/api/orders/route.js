/*
 * Appends the order to orders.json in the working folder; the new length is the order's number, so
 * the third gets 3.
 */
import { readFile, writeFile } from "node:fs/promises";

export async function POST(request) {
  const orders = JSON.parse(await readFile("orders.json", "utf8"));
  orders.push(await request.json());
  await writeFile("orders.json", JSON.stringify(orders));
  return Response.json({ number: orders.length });
}
