/*
 * Runs the address choice over small tables of interfaces, from one where nothing qualifies to one
 * that text order decides.
 */
import { expect, test } from "vitest";
import { primaryLanIpv4 } from "./lanAddress.ts";

test.each<[Record<string, string[]>, string | null]>([
  [
    {
      lo: ["127.0.0.1"],
      docker0: ["172.17.0.1"],
      "vEthernet (WSL)": ["192.168.5.1"],
      eth0: ["169.254.3.4", "fe80::1"],
    },
    null,
  ],
  [{ Ethernet: ["192.168.1.2"], "Wi-Fi": ["100.64.0.9"] }, "100.64.0.9"],
  [{ ppp0: ["192.168.1.2"], 以太网: ["172.32.0.1", "172.31.0.1"] }, "172.31.0.1"],
  [{ wlan0: ["10.0.0.1", "192.168.1.9", "192.168.1.10"] }, "192.168.1.10"],
])("of %j phones are given %s", (interfaces, chosen) => {
  const described = Object.entries(interfaces).map(([name, addresses]) => [
    name,
    addresses.map((address) => ({
      address,
      family: address.includes(":") ? "IPv6" : "IPv4",
      internal: name === "lo",
    })),
  ]);
  expect(primaryLanIpv4(Object.fromEntries(described))).toBe(chosen);
});
