/**
 * Shows fixed text; it is a default export because React's lazy expects one.
 */
export default function About() {
  return (
    <section>
      <h1>About us</h1>
      <p>Tea since 1912.</p>
    </section>
  );
}
