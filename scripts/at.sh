#!/usr/bin/env bash
# Runs a command with another clock, browsers and databases too: scripts/at.sh '2028-02-29 18:29 UTC' npm test
# It needs Linux and a C compiler.
set -euo pipefail

# Outside of the project, which the command may install anew.
library=${TMPDIR:-/tmp}/brixholm-clock-$(id -u).so
cc -O2 -shared -fPIC -o "$library" -x c - <<'C'
#define _GNU_SOURCE
#include <dlfcn.h>
#include <stdlib.h>
#include <sys/time.h>
#include <time.h>

int clock_gettime(clockid_t clock, struct timespec *now) {
  static int (*machine)(clockid_t, struct timespec *);
  static long shift;
  if (!machine) {
    shift = atol(getenv("CLOCK_SHIFT") ?: "0");
    machine = dlsym(RTLD_NEXT, "clock_gettime");
  }
  int failed = machine(clock, now);
  if (!failed && (clock == CLOCK_REALTIME || clock == CLOCK_REALTIME_COARSE)) now->tv_sec += shift;
  return failed;
}

int gettimeofday(struct timeval *restrict now, void *restrict zone) {
  struct timespec precise;
  clock_gettime(CLOCK_REALTIME, &precise);
  *now = (struct timeval){precise.tv_sec, precise.tv_nsec / 1000};
  return 0;
}

time_t time(time_t *now) {
  struct timespec precise;
  clock_gettime(CLOCK_REALTIME, &precise);
  if (now) *now = precise.tv_sec;
  return precise.tv_sec;
}
C

CLOCK_SHIFT=$(($(date -d "$1" +%s) - $(date +%s)))
export CLOCK_SHIFT LD_PRELOAD=$library
exec "${@:2}"
