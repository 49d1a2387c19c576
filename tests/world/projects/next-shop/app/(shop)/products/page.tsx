/*
 * Lists the lamps by name; the name is also the key, so it must be unique.
 */
import { lamps } from "@/lib/lamps";

export default function Products() {
  return <ul>{lamps.map((lamp) => <li key={lamp}>{lamp}</li>)}</ul>;
}
