/** What connects the studio with the owner's other devices. It loads once the studio stands. Gives back what ends it. */
export function startDevices(): () => void {
  let isOver = false;
  let end = () => {};
  void import("./fleet/start-fleet.ts").then(({ startFleet }) => {
    if (!isOver) end = startFleet();
  });
  return () => {
    isOver = true;
    end();
  };
}
