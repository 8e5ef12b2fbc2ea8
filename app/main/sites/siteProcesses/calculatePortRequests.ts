import type { VuzererorService } from "../servicePackages/VuzererorService.ts";

type PortUser = Pick<VuzererorService, "serviceName" | "requiredPorts" | "ports">;

/**
 * What to ask of the ports service, by the services' names: all pools of each service that lacks one. Where two services
 * hold the same port, nobody can tell whose it is, so all get new ones.
 */
export function calculatePortRequests(services: PortUser[]): Record<string, Record<string, number>> {
  const allPorts = services.flatMap(({ ports }) => Object.values(ports ?? {}).flat());
  const hasDuplicates = new Set(allPorts).size < allPorts.length;
  const needsPorts = ({ requiredPorts, ports }: PortUser) => {
    const pools = Object.keys(requiredPorts);
    return pools.length > 0 && (hasDuplicates || pools.some((pool) => !ports?.[pool]?.length));
  };
  return Object.fromEntries(
    services.filter(needsPorts).map(({ serviceName, requiredPorts }) => [serviceName, requiredPorts]),
  );
}
