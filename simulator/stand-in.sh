#!/usr/bin/env bash
# One end of the simulated game. It stands in for the process listing, the attach script's host and the engine
# program: it tells the game how it was started and then does what the game says, line by line.
# Bash alone, because many of these run at once: each starts in about 2 ms and holds next to no memory.

read -r port <"${0%/*}/port" && exec 3<>"/dev/tcp/127.0.0.1/$port" || exit 1
# A background process has no standard input of its own.
exec 4<&0

variables=("${!CORVA_@}")
{
  printf '%s\0' "${0##*/}" "$#" "$@" "${#variables[@]}"
  for name in "${variables[@]}"; do printf '%s=%s\0' "$name" "${!name}"; done
} >&3

while IFS= read -r line <&3; do
  text=${line#* }
  case $line in
    'print '*) printf '%s\n' "$text" ;;
    'complain '*) printf '%s\n' "$text" >&2 ;;
    'write '*) printf '%s' "$text" ;;
    'read') { cat; printf '\0'; } <&4 >&3 2>/dev/null & ;;
    'document') exec cat <&3 ;;
    'die') kill -9 $$ ;;
    'exit '*) exit "$text" ;;
  esac
done

# The game itself is over.
exit 1
