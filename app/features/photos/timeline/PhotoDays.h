#pragma once

#include "app/shared/filelist/ListLoader.h"
#include "sdk/cloud/model/ModelTypes.h"

/// How cloud photos fall into sections. Any thread.
namespace photos {

/// Unix milliseconds. A file that does not tell when it was taken counts by its last change.
int64_t takenAt(const ZelvarFile& file);
/// It has a position, or a place that the user chose.
bool isLocated(const ZelvarFile& file);

/// One section for each day and place, titled with the day; the newest first, also within one. A
/// day's photos without a position are a section of their own, so the place of a section's first
/// file is that of all.
ListLoader::Content groupByDayAndPlace(const ZelvarFileList& files);
/// The day of the section's first file.
QString titleOf(const ListSection& section);

}  // namespace photos
