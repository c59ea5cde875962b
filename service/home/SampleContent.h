#pragma once

#include "service/home/HomeCloud.h"

namespace service {

enum class Samples { none, all };

/// The user of a cloud that has just been made, with folders, documents, some hundred pictures of
/// several years and places, songs, a video, notes, and an album shared with a second user. The
/// deployment tells their numbers under "home.user" and "home.friend". When the program was killed
/// meanwhile, the next start completes it.
void addSampleContent(HomeCloud& home, Samples wanted);

/// The private file with the password of both, which is drawn at the first start.
std::filesystem::path samplePasswordPath(const HomeCloud& home);

}  // namespace service
