import { buildInterfaceIfChanged } from "../../scripts/build-interface.ts";

/** One build serves every test file of the run. */
export default () => buildInterfaceIfChanged();
