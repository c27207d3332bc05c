# Prints the ratios of bench/ratios.txt from the benchmarks' reports: awk -f bench_ratios.awk NAME.json... ratios.txt
# Fails if a run has failed, or if a report lacks a run that the list names.
BEGIN { seconds["ns"] = 1e-9; seconds["us"] = 1e-6; seconds["ms"] = 1e-3; seconds["s"] = 1 }

function readable(time) {
  if (time >= 1) return sprintf("%.1f s", time)
  return time >= 1e-3 ? sprintf("%.1f ms", time * 1e3) : sprintf("%.2f us", time * 1e6)
}

function complain(text) { print text > "/dev/stderr"; failed = 1 }

FILENAME ~ /\.json$/ {
  value = $0
  gsub(/^[^:]*: *"?|"?,?$/, "", value)
  if (FNR == 1) { program = FILENAME; gsub(/^.*\/|\.json$/, "", program); reported[program] = 1 }
  if ($1 == "\"name\":") { run = program " " value; gsub(/\/(iterations:[0-9]+|real_time|process_time)/, "", run) }
  if ($1 == "\"error_message\":") complain(run " has failed: " value)
  if ($1 == "\"real_time\":") time[run] = value
  if ($1 == "\"time_unit\":") time[run] *= seconds[value]
  if ($1 == "\"items_per_second\":" && value + 0 > 0) perItem[run] = 1 / value
  next
}

$1 in reported {
  ours = $1 " " $2
  other = $1 " " $3
  if (!time[ours] || !time[other]) { complain("There is no result for " (time[ours] ? other : ours)); next }
  byItem = (ours in perItem) && (other in perItem)
  a = byItem ? perItem[ours] : time[ours]
  b = byItem ? perItem[other] : time[other]
  printf "%6.2f  %10s / %-10s %-8s %s / %s\n", a / b, readable(a), readable(b), byItem ? "an item" : "", ours, $3
}

END { exit failed }
