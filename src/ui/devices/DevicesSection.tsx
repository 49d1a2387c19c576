/*
 * Chooses what the device settings show: a paired phone gets only the section about its home
 * computer, while any other device gets the door, other computers, cloud, updates and publishing,
 * in that order.
 */
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { CloudSection } from "./fleet/CloudSection.tsx";
import { DoorSection } from "./fleet/DoorSection.tsx";
import { OtherComputersSection } from "./fleet/OtherComputersSection.tsx";
import { UpdateSection } from "./fleet/UpdateSection.tsx";
import { PublishSection } from "./install/PublishSection.tsx";
import { HomeComputerSection } from "./phone/HomeComputerSection.tsx";

export function DevicesSection() {
  if (isPairedPhone()) return <HomeComputerSection />;
  return (
    <>
      <DoorSection />
      <OtherComputersSection />
      <CloudSection />
      <UpdateSection />
      <PublishSection />
    </>
  );
}
