/*
 * Lists the teas and links each to /teas/ and its id.
 */
import Link from "next/link";
import teas from "../../teas.json";

export default function Teas() {
  return <main><h1>Our teas</h1><ul>{teas.map(({ id, name, price }) => <li key={id}><Link href={`/teas/${id}`}>{name}</Link> €{price}</li>)}</ul></main>;
}
