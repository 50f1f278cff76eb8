function median(values: number[]): number {
  return values.toSorted((one, other) => one - other)[Math.floor(values.length / 2)]
}

/** Returns the medians of two measurements that alternate, so that both run under the same load. */
export async function measureMedians(rounds: number, measure: () => Promise<[yardstick: number, value: number]>): Promise<{ yardstick: number, value: number }> {
  const pairs: [number, number][] = []
  for (let round = 0; round < rounds; round++)
    pairs.push(await measure())
  return { yardstick: median(pairs.map(([yardstick]) => yardstick)), value: median(pairs.map(([, value]) => value)) }
}
