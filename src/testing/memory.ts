import { GCProfiler, setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'

/** What a run holds at its fullest moment, with what only waits to be collected. */
export function megabytesOf(task: () => unknown): number {
  setFlagsFromString('--expose-gc')
  runInNewContext('gc')()
  const before = usedBytes()
  const profiler = new GCProfiler()
  profiler.start()
  task()
  const after = usedBytes()
  const moments = profiler.stop().statistics.map(({ beforeGC }) => beforeGC.heapStatistics)
  const peaks = moments.map(({ usedHeapSize, externalMemory }) => usedHeapSize + externalMemory)
  return (Math.max(after, ...peaks) - before) / 1024 / 1024
}

function usedBytes(): number {
  const { heapUsed, external } = process.memoryUsage()
  return heapUsed + external
}
