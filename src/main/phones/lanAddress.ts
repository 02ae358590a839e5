/*
 * Picks one IPv4 address of this computer by score. Interfaces with virtual-sounding names go
 * first, then internal, IPv6 and link-local addresses; what remains gets its interface's bonus
 * plus its range's score, and the highest sum wins.
 */
import { type NetworkInterfaceInfo, networkInterfaces } from "node:os";

type Interfaces = NodeJS.Dict<Pick<NetworkInterfaceInfo, "address" | "family" | "internal">[]>;

const virtualNic = /hyper-v|vethernet|vmware|virtualbox|wsl|tailscale|zerotier|vpn|docker|veth|loopback/i;

/** Phones are on the wireless network. */
function nicBonus(name: string): number {
  // The bonuses lie 100 apart and a range adds 30 at most, so the kind of interface outweighs the
  // range.
  if (/wlan|wireless|wi-?fi/i.test(name)) return 300;
  return /以太网|eth|eno|enp/i.test(name) ? 200 : 100;
}

function privateScore(address: string): number {
  if (address.startsWith("192.168.")) return 30;
  if (address.startsWith("10.")) return 20;
  return /^172\.(1[6-9]|2\d|3[01])\./.test(address) ? 10 : 0;
}

/** The address of this computer that a phone in the room is most likely to reach. */
export function primaryLanIpv4(interfaces: Interfaces = networkInterfaces()): string | null {
  const candidates = Object.entries(interfaces)
    .filter(([name]) => !virtualNic.test(name))
    .flatMap(([name, addresses = []]) =>
      addresses
        .filter(
          ({ address, family, internal }) =>
            !internal && family === "IPv4" && !address.startsWith("169.254."),
        )
        .map(({ address }) => ({ address, score: nicBonus(name) + privateScore(address) })),
    );
  candidates.sort((a, b) => b.score - a.score || (a.address < b.address ? -1 : 1));
  return candidates[0]?.address ?? null;
}
