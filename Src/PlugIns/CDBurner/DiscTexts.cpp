#include "PlugIns/CDBurner/DiscTexts.h"

#include <algorithm>
#include <span>

#include "Utils/Text.h"

namespace Tarvo {

namespace {

struct TText {
  quint32 Code;
  QStringView Text;
};

constexpr TText States[] = {
    {0, u"Unknown"},
    {1, u"Randomly Writable"},
    {2, u"Blank"},
    {4, u"Appendable"},
    {8, u"Final Session"},
    {15, u"InformationalMask"},
    {1024, u"DAMAGED"},
    {2048, u"Erase Required"},
    {4096, u"Non Empty_Session"},
    {8192, u"Write Protected"},
    {16384, u"Finalized"},
    {32768, u"Unsupported Media"},
    {64512, u"Unsupported Mask"},
};

constexpr TText Errors[] = {
    {0x00AA0004, u"The requested write speed is not supported, so the nearest one is used."},
    {0x00AA0005, u"The requested type of rotation is not supported, so another one is used."},
    {0x00AA0006,
     u"Neither the requested write speed nor the type of rotation is supported, so both were adjusted."},
    {0x00AA0200, u"The device has accepted the command, but has returned data that tells of an error."},
    {0x00AA0302, u"There is no write operation in progress."},
    {0x00AA0A08, u"The track has an index at this place already."},
    {0x80AA0900, u"The recorder is in use by an erase operation."},
    {0x80AA0901, u"Only one recorder at a time can erase a disc."},
    {0x80AA0902, u"The drive has returned too little information on the disc to erase it."},
    {0x80AA0903, u"The drive has returned too little information on its abilities to erase a disc."},
    {0x80AA0904, u"The disc in the drive is not erasable."},
    {0x80AA0905, u"The drive has failed to erase the disc."},
    {0x80AA0906, u"The drive has not finished erasing the disc within an hour."},
    {0x80AA0907, u"The drive has given an unexpected answer while it was erasing the disc."},
    {0x80AA0908, u"The drive has failed to start the disc after erasing it."},
    {0x80AA0A00, u"The image cannot be changed any more, because it has been created."},
    {0x80AA0A01, u"The image cannot have more tracks."},
    {0x80AA0A02, u"The image does not support this type of sectors."},
    {0x80AA0A03, u"The image needs at least one track."},
    {0x80AA0A04, u"This cannot be changed any more, because the image has tracks."},
    {0x80AA0A05, u"There is not enough space for the track in the image."},
    {0x80AA0A06, u"The track cannot have more than 99 indexes."},
    {0x80AA0A07, u"The track has no such index."},
    {0x80AA0A09, u"The index at the beginning of a track cannot be removed."},
    {0xC0AA0002, u"The request was canceled."},
    {0xC0AA0003, u"The request needs a recorder, and none has been selected."},
    {0xC0AA0007, u"The disc did not pass burn verification and may contain corrupt data or be unusable."},
    {0xC0AA0201, u"The device does not have the requested mode page."},
    {0xC0AA0202, u"There is no media in the device."},
    {0xC0AA0203, u"The media is not compatible with the device, or its format is unknown."},
    {0xC0AA0204, u"The media has been inserted upside down."},
    {0xC0AA0205, u"The drive is becoming ready. Try again later."},
    {0xC0AA0206, u"The media is being formatted. Wait until this has finished."},
    {0xC0AA0207, u"The drive is busy with a long operation, such as finishing a write."},
    {0xC0AA0208, u"The drive does not support this combination of mode parameters."},
    {0xC0AA0209, u"The media is write protected."},
    {0xC0AA020A, u"The device does not support the requested feature."},
    {0xC0AA020B, u"The device supports the requested feature, but not at the moment."},
    {0xC0AA020C, u"The drive does not tell which features it has."},
    {0xC0AA020D, u"The device has not accepted the command in time."},
    {0xC0AA020E, u"The media does not have the requested DVD structure."},
    {0xC0AA020F, u"The speed of the media is not compatible with the device."},
    {0xC0AA0210,
     u"The device associated with this recorder during the last operation has been exclusively locked, "
     u"causing this operation to failed."},
    {0xC0AA0211, u"The name of the client is not valid."},
    {0xC0AA02FF, u"The device has returned unexpected or invalid data."},
    {0xC0AA0300, u"The write has failed because the drive did not get data fast enough."},
    {0xC0AA0301,
     u"The write has failed because the drive has returned an error from which it could not recover."},
    {0xC0AA0400, u"There is a write operation in progress."},
    {0xC0AA0401, u"There is no write operation in progress."},
    {0xC0AA0402, u"The operation needs supported media in the drive."},
    {0xC0AA0403, u"The data to write is not supported."},
    {0xC0AA0404, u"The data to write is too large for the media in the drive."},
    {0xC0AA0405,
     u"Overwriting non-blank media is not allowed without the ForceOverwrite property set to VARIANT_TRUE. "
     "Erase the disc, or import its session"},
    {0xC0AA0406, u"The type of the media in the drive is not supported."},
    {0xC0AA0407, u"The device does not support what this format needs."},
    {0xC0AA0408, u"The name of the client is not valid."},
    {0xC0AA0500, u"There is a write operation in progress."},
    {0xC0AA0501, u"There is no write operation in progress."},
    {0xC0AA0502, u"The media has not been prepared for writing."},
    {0xC0AA0503, u"The media has been prepared for writing already."},
    {0xC0AA0504, u"This can only be set for blank media."},
    {0xC0AA0505, u"The disc is blank, so it has no table of contents."},
    {0xC0AA0506, u"The operation needs blank media in the drive."},
    {0xC0AA0507, u"The operation needs supported media in the drive."},
    {0xC0AA0508, u"The disc cannot have more tracks."},
    {0xC0AA0509, u"There is not enough space left on the media for this track."},
    {0xC0AA050A, u"No recorder has been selected."},
    {0xC0AA050B, u"The recording code of the track is not valid."},
    {0xC0AA050C, u"The catalog number of the media is not valid."},
    {0xC0AA050D, u"The audio data is not valid."},
    {0xC0AA050E, u"The device does not support what this format needs."},
    {0xC0AA050F, u"The name of the client is not valid."},
    {0xC0AA0600, u"There is a write operation in progress."},
    {0xC0AA0601, u"There is no write operation in progress."},
    {0xC0AA0602, u"The media has not been prepared for writing."},
    {0xC0AA0603, u"The media has been prepared for writing already."},
    {0xC0AA0604, u"The name of the client is not valid."},
    {0xC0AA0606, u"The operation needs blank media in the drive."},
    {0xC0AA0607, u"The operation needs supported media in the drive."},
    {0xC0AA0609, u"There is not enough space left on the media."},
    {0xC0AA060A, u"No recorder has been selected."},
    {0xC0AA060D, u"The data to write is not supported."},
    {0xC0AA060E, u"The device does not support the requested type of data blocks."},
    {0xC0AA060F, u"The data begins too late for the lead-in of the disc."},
    {0xC0AA0610, u"The device does not support what this format needs."},
    {0xC0AA0909, u"The type of the media in the drive is not supported."},
    {0xC0AA090A, u"The device does not support what erasing needs."},
    {0xC0AA090B, u"The name of the client is not valid."},
};

constexpr QStringView MediaTypes[] = {u"Unknown Media Type",
                                      u"CD-ROM",
                                      u"CD-R",
                                      u"CD-RW",
                                      u"DVD ROM",
                                      u"DVD-RAM",
                                      u"DVD+R",
                                      u"DVD+RW",
                                      u"DVD+R Dual Layer",
                                      u"DVD-R",
                                      u"DVD-RW",
                                      u"DVD-R Dual Layer",
                                      u"Disk",
                                      u"DVD+RW DL",
                                      u"HD DVD-ROM",
                                      u"HD DVD-R",
                                      u"HD DVD-RAM",
                                      u"Blu-ray DVD (BD-ROM)",
                                      u"Blu-ray media",
                                      u"Blu-ray Rewritable media"};

constexpr QStringView WriteActions[] = {u"Validating Media",  u"Formatting Media", u"Initializing Hardware",
                                        u"Calibrating Power", u"Writing Data",     u"Finalization",
                                        u"Completed",         u"Verifying"};

QString Find(std::span<const TText> texts, quint32 code, const QString& other) {
  const auto found = std::ranges::find(texts, code, &TText::Code);
  return found == texts.end() ? other : found->Text.toString();
}

QString GetAt(std::span<const QStringView> texts, int index, const QString& other) {
  return index >= 0 && index < std::ssize(texts) ? texts[size_t(index)].toString() : other;
}

}  // namespace

QString MediaStateToString(int state) { return Find(States, quint32(state), u"Unknown media state"_s); }

QString GetMediaTypeString(int type) { return GetAt(MediaTypes, type, MediaTypes[0].toString()); }

QString FormatDataWriteActionToString(int action) { return GetAt(WriteActions, action, {}); }

QString GetIMAPIErrorString(quint32 code) {
  return Find(Errors, code,
              u"Unknown Error : 0x"_s + QString::number(code, 16).rightJustified(8, u'0').toUpper());
}

}  // namespace Tarvo
