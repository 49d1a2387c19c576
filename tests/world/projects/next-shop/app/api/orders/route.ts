/*
 * Answers GET /api/orders with the number of lamps, here { open: 2 }.
 */
import { lamps } from "@/lib/lamps";

export function GET() {
  return Response.json({ open: lamps.length });
}
