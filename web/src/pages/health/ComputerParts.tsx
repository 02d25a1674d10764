import type { DeviceHealth } from "../../core/features/deviceHealth";
import { Working } from "../../parts/Working";
import { BatterySection } from "./BatterySection";
import { CameraSection } from "./CameraSection";
import { DisksSection } from "./DisksSection";
import { MemorySection } from "./MemorySection";
import { NetworkSection } from "./NetworkSection";

/** What the last check read of the computer's own parts. `health` is null before the first one. */
export function ComputerParts({ health, checking }: { health: DeviceHealth | null; checking: boolean }) {
  if (!health)
    return (
      <section className="section nameless">
        <div>
          {checking ? (
            <Working>Asking this computer. This takes up to 20 seconds.</Working>
          ) : (
            <p>No health check has run yet.</p>
          )}
        </div>
      </section>
    );
  return (
    <>
      <BatterySection battery={health.battery} />
      <DisksSection disks={health.disks} />
      <MemorySection memory={health.memory} />
      <NetworkSection network={health.network} />
      {health.camera && <CameraSection camera={health.camera} />}
    </>
  );
}
