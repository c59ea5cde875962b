#pragma once

#include "sdk/cloud/model/ZelvarNote.h"

/// How a note names its pictures: by their files on this phone, and by the service's addresses once
/// they have arrived there. Any thread.

ZelvarNotePicList picturesOf(const ZelvarNote& note);
/// Those that have a file here and an address there.
ZelvarNotePicList uploadedPicturesOf(const ZelvarNote& note);

/// The app's folder may have moved since the note was written.
void refreshPicturePaths(ZelvarNote& note);
/// Makes the note refer to the service's copies of those pictures that it names by their files.
void useAddresses(ZelvarNote& note, const ZelvarNotePicList& uploaded);
/// A path of this phone means nothing to the service or to another phone.
void dropPicturesWithoutAddress(ZelvarNote& note);
