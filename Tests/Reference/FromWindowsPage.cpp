// The page of the reference for people who bring projects along from Windows. It has what no message tells.
#include "Reference/Pages.h"

namespace Tarvo {

QString DescribeProjectsFromWindows() {
  return uR"(# Projects from Windows

Projects from Windows open as they are, and `\` works in the paths of actions and scripts. What is missing here mostly
fails with a message. This page has what succeeds, but does something else: search your projects for the words in bold
before their first run. Most are in UTF-16, where `grep` finds nothing: take `rg -iFe 'InStr'` (`apt install ripgrep`).

## What deletes or loses files

- **`$env:`** with `TEMP` and others that only Windows sets is empty. So `Remove-Item "$env:TEMP\*" -Recurse` in
  PowerShell means all files of the machine. Write the path of a folder, such as `"/tmp/nightly/*"`.
- **`PowerShell`**: there, `ls`, `sort`, `cp`, `mv` and `rm` are programs of this system, which know no properties.
  `ls | where LastWriteTime -lt $limit | Remove-Item` deletes new files, too. Write `Get-ChildItem`.
- **`InStr`**, **`Replace`**, **`Split`**, **`indexOf`**, **`-like`** and others that look for `\` in a path, which has
  `/` here. `If InStr(file.Path, "\Archive\") = 0` deletes what it is to spare, `Replace(file.Path, "\new\", "\old\")`
  is still the new file, and `Left(file.Path, InStrRev(file.Path, "\"))` is empty. Write `/`. This works on both
  systems: `InStr(Replace(file.Path, "/", "\"), "\Archive\")`, `fso.GetParentFolderName` and `fso.GetFileName`.
- **`action.ifthen`** and **`action.case`** do not find `\` in a path either. Write `/Keep/` for `\Keep\`, or, for both
  systems, the regular expression `[\\/]Keep[\\/]`.
- **`On Error Resume Next`** also hides that `xcopy` or `E:\` is not there. The log warns of it, but the script goes on,
  and deletes what it has not copied: after `rc = shell.Run("xcopy ...")`, `If rc = 0` holds all the same. Take the line
  out for the first run.
- **`find`**, **`ping`** and others have the same name here, but other arguments. Scripts see only their exit code:
  `find "ERROR" backup.log` gives 1, as if there was no error. Write `grep ERROR backup.log`, and `ping -c 1` for
  `ping -n 1`.
- **`Delete`**, **`Move`** and **`OpenTextFile`** fail on Windows while a file is in use. Here, a clean-up of `*.log`
  takes the log that a server is writing, and a script half an upload. Leave out what is new, as by
  `If DateDiff("n", file.DateLastModified, Now) > 60`.
- **`DateCreated`**, and **`filter.date`** without `filedateattrib = daModified`, take the date when a file came to this
  machine, so a clean-up keeps others than the newest. Write `DateLastModified`, which `rsync -a` and `cp -p` keep.
- **`Date`**, **`Now`**, **`CDbl`** and **`WeekdayName`** in VBScript: `Left(Date, 2)` is `20`, `CDate("05/06/2026")` is
  in May, `CDbl("1.500")` is 1.5, and no day is called `Freitag`. `SetLocale "de-de"`, or `"en-gb"`, in a
  [project.globalscript](Objects.md#projectglobalscript) in VBScript mends that in all scripts but conditions.
- **`vbCrLf`** and **`\r\n`**: new texts of scripts have `vbLf`, and so has what `Exec` reads, so `Split(text, vbCrLf)`
  takes a list of files to keep for one name. Write `Split(Replace(text, vbCr, ""), vbLf)`.
- **`recurse = true`** leaves out folders such as `.config`, which are hidden here, so a backup lacks them. Add
  `recursehiddensystem = true` to the file set.

## What does something else

- **`Exists`**, **`IniFile`** and others see the letter case of names, though patterns such as `*.LOG` do not.
  `FileExists("stop.flg")` is false for `STOP.FLG`, `GetValueFromIniFile` gives the default value, and `Nightly.orp5`
  remembers nothing of `nightly.orpinf`.
- **`:\`**, as in `C:\`, and **`\\server`** lead nowhere, which is no error where a file set takes files, nor for
  scripts that only ask: after `If fso.FolderExists("\\server\Releases")`, nothing is published. Write the folder where
  the share is mounted.
- **`Environment`** of scripts has an empty text for `COMPUTERNAME` and others that only Windows sets, and
  `ExpandEnvironmentStrings("%TEMP%")` gives `%TEMP%`. Set them for the run, as in `COMPUTERNAME=PROD01 ./run FILE`.
- **`OutDir`** of MSBuild, and **`arguments`** of programs, need `/`. With `%PROJECTDIR%\out\`, libraries are missing in
  that folder, and `zip` makes a file with `\` in its name beside the folder of the project.
- **`< 0`** never holds for what a program returns: exit codes go from 0 to 255, and -1 is 255.
- **`PostBuildEvent`** and **`PreBuildEvent`** run in `sh`, where only their last line can fail the build. Begin them
  with `set -e`.
- **`warning CS`** in output monitors of MSBuild: messages read `Main.cs(12): CS0219: ...`. Write `: CS`.
- **`.Attributes`** `And 32`, and **`attribs = A`**, take all files each time. Compare dates instead.
)"_s;
}

}  // namespace Tarvo
