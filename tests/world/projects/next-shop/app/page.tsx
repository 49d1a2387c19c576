/**
 * Shows a fixed heading at the root address.
 */
export default function Home() {
  return <h1>Lamps</h1>;
}
