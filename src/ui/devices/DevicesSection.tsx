import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { DoorSection } from "./fleet/DoorSection.tsx";
import { OtherComputersSection } from "./fleet/OtherComputersSection.tsx";
import { HomeComputerSection } from "./phone/HomeComputerSection.tsx";

export function DevicesSection() {
  if (isPairedPhone()) return <HomeComputerSection />;
  return (
    <>
      <DoorSection />
      <OtherComputersSection />
    </>
  );
}
