import type { Network } from "../../core/features/deviceHealth";
import { showName } from "../../formats/paths";
import { HealthSection } from "./HealthSection";

const KINDS = {
  ethernet: "Ethernet",
  wifi: "Wi-Fi",
  mobile: "Mobile broadband",
  other: "Network adapter",
};
const STATES = {
  connected: "Connected",
  not_connected: "Not connected",
  off: "Turned off",
};
const BLUETOOTH = {
  on: "On",
  off: "Turned off",
  turned_off: "Turned off",
  problem: "Not working",
  unknown: "Not known",
};

export function NetworkSection({ network }: { network: Network }) {
  const { adapters, bluetooth } = network;
  return (
    <HealthSection name="Network" reading={network}>
      {(adapters.length > 0 || bluetooth) && (
        <>
          <ul>
            {adapters.map(({ name, kind, description, state }, at) => (
              <li key={at} className="row">
                <span>{showName(name)}</span>
                <span>{[KINDS[kind] ?? KINDS.other, showName(description)].filter(Boolean).join(" · ")}</span>
                <span>{STATES[state] ?? state}</span>
              </li>
            ))}
            {bluetooth && <BluetoothRow bluetooth={bluetooth} />}
          </ul>
          <small className="aside">
            Whether each adapter is connected, {bluetooth && "and whether Bluetooth is on, "}as Windows says.
            No speed test is run.
          </small>
        </>
      )}
    </HealthSection>
  );
}

function BluetoothRow({
  bluetooth: { name, state, note },
}: {
  bluetooth: NonNullable<Network["bluetooth"]>;
}) {
  const needsALook = state === "turned_off" || state === "problem";
  return (
    <li className="row">
      <span>Bluetooth</span>
      <span>
        {name !== "Bluetooth" && showName(name)}
        {note && <small>{note}</small>}
      </span>
      <span className={needsALook ? "status warning" : undefined}>
        {BLUETOOTH[state] ?? BLUETOOTH.unknown}
      </span>
    </li>
  );
}
