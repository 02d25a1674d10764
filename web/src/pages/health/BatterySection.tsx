import { Fragment } from "react";
import type { Battery } from "../../core/features/deviceHealth";
import { showCount } from "../../formats/numbers";
import { Ruler } from "../../parts/Ruler";
import { HealthSection } from "./HealthSection";

export function BatterySection({ battery }: { battery: Battery }) {
  const { batteries } = battery;
  return (
    <HealthSection name="Battery" reading={battery}>
      {batteries.length > 0 &&
        batteries.map((each, at) => (
          <Fragment key={at}>
            {batteries.length > 1 && <h3>Battery {at + 1}</h3>}
            <BatteryRows battery={each} />
          </Fragment>
        ))}
    </HealthSection>
  );
}

function BatteryRows({ battery }: { battery: Battery["batteries"][number] }) {
  const { health_percent, full_charge_capacity, design_capacity, relative, cycle_count } = battery;
  return (
    <ul className="measures">
      {health_percent !== null && (
        <li className="row">
          <span>Holds</span>
          <Ruler percent={health_percent} name="Holds" short />
          <span>{showCount(health_percent)}% of its design charge</span>
        </li>
      )}
      {full_charge_capacity !== null && design_capacity !== null && (
        <li className="row">
          <span>Full charge</span>
          <span>
            {showCount(full_charge_capacity)} of {showCount(design_capacity)}
            {relative ? " (in the battery's own units)" : " mWh"}
          </span>
        </li>
      )}
      <li className="row">
        <span>Charge cycles</span>
        <span>{cycle_count === null ? "This battery does not count them" : showCount(cycle_count)}</span>
      </li>
    </ul>
  );
}
