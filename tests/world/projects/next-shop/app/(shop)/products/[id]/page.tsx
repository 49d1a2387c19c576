/*
 * Offers the lamp that the address names, "Buy desk" for desk, and shows nothing for an unknown
 * id.
 */
import { Button } from "@/components/Button";
import { lamps } from "@/lib/lamps";

export default async function Product({ params }: { params: Promise<{ id: string }> }) {
  const { id } = await params;
  return lamps.includes(id) ? <Button label={`Buy ${id}`} /> : null;
}
