#pragma once

#include <sys/time.h>

#include <cstdint>
#include <ctime>
#include <string>
#include <string_view>

/// Small services of the system that the runtime and the layers above it use: time, randomness,
/// numbers in text. Time and randomness are the running program's, so a simulation can rule them.
/// Any thread.

/// Milliseconds that only ever grow; for time-outs and speeds.
int64_t xp_gettickcount();
/// Seconds since 1970.
int64_t xp_time();
/// Seconds since 1970 as the date and time of this place.
std::tm xp_localtime(int64_t seconds);
/// The tick count as seconds and microseconds.
timeval xp_gettimeofday();
/// The wall clock as seconds and microseconds since 1970.
timeval xp_gettimeofday4unix();
/// Lets time pass; see base::pause.
void xp_msleep(uint32_t milliseconds);

/// A number from 0 to 32767, for padding and jitter; never for keys.
int xp_rand();

/// The whole text as a decimal or 0x number, blanks around it and a plus sign allowed. False when
/// it is none or does not fit; the number then holds what was read so far.
bool xp_str2uint32(std::string_view text, uint32_t& number);
/// The number that the text begins with, after blanks and a sign; 0 when there is none.
int64_t xp_strtoll(const std::string& text, int base = 10);
std::string xp_uint642str(uint64_t number);

/// The kernel's number of the calling thread, for log lines. To learn whether a task is running
/// here, ask the task: CXPTaskBase::IsCurrent.
uint64_t xpthread_selfid();
/// The name of the task or executor whose call is running; empty on a plain thread.
std::string xpthread_getname();
