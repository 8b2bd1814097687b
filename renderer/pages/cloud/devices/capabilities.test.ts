/*
 * Pins down the rules on capabilities: which restriction wins, what a held list allows, and how an
 * edit begins and is compared. Each row of the first table names just what departs from an
 * installation that can be edited. Rows that meet several reasons at once fix the order of the
 * checks.
 */
import { expect, test } from "vitest";
import {
  capabilityChanges,
  cloudCapabilityAllowed,
  cloudDeviceManagementRestriction,
  initialSelection,
} from "./capabilities.ts";

/**
 * Written out and not imported, so that a change of the shared constant makes these tests fail.
 */
const legacy = "sync:write:administration";

// A row holds changes to the device, changes to the context and the expected reason. The current
// device with "*" expects currentReadOnly and not broadReadOnly, because the check for the current
// device comes earlier.
test.each([
  [{}, {}, null],
  [{ capabilities: ["sync:read", legacy] }, {}, null],
  [{ isCurrentDevice: true }, { canManageLocally: false, capabilityManagementVersion: 1 }, "localAccessRequired"],
  [{}, { capabilityManagementVersion: undefined, canManageCapabilities: undefined }, "serverUpdateRequired"],
  [{ isCurrentDevice: true }, { canManageCapabilities: false }, "cloudAccessRequired"],
  [{ isCurrentDevice: true, capabilities: ["*"] }, {}, "currentReadOnly"],
  [{ status: "REGISTERED", capabilities: null }, {}, "inactiveReadOnly"],
  [{ activationMethod: "LEGACY_SYNC" }, {}, "unavailable"],
  [{ capabilities: null }, {}, "unavailable"],
  [{ capabilities: ["sync:write", "*"] }, {}, "broadReadOnly"],
  [{ capabilities: ["sync:write"] }, {}, "legacyReadOnly"],
  [{ capabilities: ["sync:read", "reports:read"] }, {}, "unknownReadOnly"],
] as [object, object, string | null][])(
  "an installation with %j, managed with %j, is restricted by %s",
  (device, context, reason) => {
    // The row's members are spread last and win over the defaults, even where they are undefined,
    // which is how an absent version is tested.
    expect(
      cloudDeviceManagementRestriction(
        {
          isCurrentDevice: false,
          status: "ACTIVE",
          activationMethod: "ACTIVATION_CODE",
          capabilities: ["sync:read"],
          ...device,
        },
        { canManageLocally: true, capabilityManagementVersion: 2, canManageCapabilities: true, ...context },
      ),
    ).toBe(reason);
  },
);

// Null stands for a list that was not reported, so the answer is unknown and not false. The legacy
// capability covers users but not operations.
test.each([
  [null, "sync:read", null],
  [["*"], "devices:manage", true],
  [[legacy], "sync:write:users", true],
  [[legacy], "sync:write:operations", false],
])("holding %j, %s is allowed: %s", (held, value, isAllowed) => {
  expect(cloudCapabilityAllowed(held, value)).toBe(isAllowed);
});

test("an edit begins by adding the right to read and by splitting the legacy capability", () => {
  // One successor is already held beside the legacy capability, so the result must name it once.
  const held = [legacy, "sync:write:users"];
  const selection = initialSelection(held);
  expect(selection).toEqual(["sync:write:users", "sync:read", "sync:write:configuration"]);
  expect(capabilityChanges(held, selection)).toMatchObject({
    added: [{ value: "sync:read" }, { value: "sync:write:configuration" }],
    removed: [legacy],
  });
  // The same capabilities in another order are no change.
  expect(capabilityChanges(selection, selection.toReversed()).exist).toBe(false);
});
