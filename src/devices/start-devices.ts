/** What connects the studio with the owner's other devices. It loads once the studio stands. Gives back what ends it. */
export function startDevices(): () => void {
  let isOver = false;
  let end = () => {};
  void Promise.all([
    import("./fleet/start-fleet.ts"), import("./support/support-tickets.ts"), import("./receptionist/follow-calls.ts"), import("./smart/smart-device-hub.ts"),
    import("./desktop-apps/desktop-app-bridge.ts"),
  ]).then(([{ startFleet }, { sendWaitingTickets }, { followCalls }, { smartDeviceHub }, { desktopAppBridge }]) => {
    if (isOver) return;
    void smartDeviceHub.refreshState();
    void desktopAppBridge.scanInstalledApps();
    const ends = [startFleet(), sendWaitingTickets(), followCalls()];
    end = () => ends.forEach((stop) => stop());
  });
  return () => {
    isOver = true;
    end();
  };
}
