import { useEffect } from "react";
import { useStore } from "../core/store";
import { moduleCoverage } from "../stores/moduleCoverage";
import { protection } from "../stores/protection";

/** What the modules watch, asked again when a module or the number of findings changes. */
export function useModuleCoverage() {
  const { modules, findings, loaded } = useStore(protection, (state) => state);
  useEffect(() => {
    if (loaded) void moduleCoverage.fetch();
  }, [modules, findings, loaded]);
  return useStore(moduleCoverage, (state) => state);
}
