function median(values: number[]): number {
  return values.toSorted((one, other) => one - other)[Math.floor(values.length / 2)]
}

/** The medians of two things that are measured in turn, so that both meet the same load of the machine */
export async function compare(rounds: number, measure: () => Promise<[yardstick: number, value: number]>): Promise<{ yardstick: number, value: number }> {
  const pairs: [number, number][] = []
  for (let round = 0; round < rounds; round++)
    pairs.push(await measure())
  return { yardstick: median(pairs.map(([yardstick]) => yardstick)), value: median(pairs.map(([, value]) => value)) }
}
