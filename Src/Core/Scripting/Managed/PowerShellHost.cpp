#include "Scripting/Managed/PowerShellHost.h"

namespace Tarvo {

// The numbers in Write-Record are those of TStatusTag (Actions/Types.h).
const QString PowerShellHost = QStringLiteral(R"powershell(
$socket = [Net.Sockets.Socket]::new([Net.Sockets.SafeSocketHandle]::new([IntPtr]3, $true))
$stream = [Net.Sockets.NetworkStream]::new($socket)
$reader = [IO.StreamReader]::new($stream)

function Send-Message($message) {
  $bytes = [Text.Encoding]::UTF8.GetBytes((ConvertTo-Json $message -Compress -Depth 50) + "`n")
  $stream.Write($bytes, 0, $bytes.Length)
}

function Read-Message {
  $line = $reader.ReadLine()
  if ($null -eq $line) { [Environment]::Exit(1) }
  [Text.Json.JsonDocument]::Parse($line).RootElement
}

function Ask-Engine($question, $arguments) {
  Send-Message @{ ask = $question; with = @($arguments | ForEach-Object { , (Pack-Value $_) }) }
  $value = [Text.Json.JsonElement]::new()
  $answer = Read-Message
  if ($answer.TryGetProperty('error', [ref]$value)) { throw $value.GetString() }
  if ($answer.TryGetProperty('value', [ref]$value)) { Unpack-Value $value }
}

function Pack-Value($value) {
  if ($null -eq $value) { return $null }
  if ($value.PSObject.Properties['EngineObject']) { return @{ object = $value.EngineObject } }
  $value = $value.PSObject.BaseObject
  if ($value -is [bool] -or $value -is [int] -or $value -is [long]) { return $value }
  if ($value -is [double] -or $value -is [float] -or $value -is [decimal]) {
    return @{ number = ([double]$value).ToString('R', [cultureinfo]::InvariantCulture) }
  }
  if ($value -is [datetime]) { return @{ date = $value.ToOADate() } }
  if ($value -is [array]) { return , @($value | ForEach-Object { , (Pack-Value $_) }) }
  [string]$value
}

function Unpack-Value($element) {
  switch ([string]$element.ValueKind) {
    'String' { return $element.GetString() }
    'Number' { return $element.GetInt64() }
    'True' { return $true }
    'False' { return $false }
    'Array' { return , @($element.EnumerateArray() | ForEach-Object { , (Unpack-Value $_) }) }
    'Object' {
      $part = [Text.Json.JsonElement]::new()
      if ($element.TryGetProperty('number', [ref]$part)) {
        return [double]::Parse($part.GetString(), [cultureinfo]::InvariantCulture)
      }
      if ($element.TryGetProperty('date', [ref]$part)) { return [datetime]::FromOADate($part.GetDouble()) }
      return New-StandIn $element.GetProperty('object').GetInt64() $element.GetProperty('class').GetInt64()
    }
  }
}

$classes = @{}
function New-StandIn($number, $class) {
  if (-not $classes.ContainsKey($class)) {
    $classes[$class] = if ($class) { Ask-Engine 'Describe' @(, $class) } else { 'Object', @(), @() }
  }
  $object = [pscustomobject]@{ EngineObject = $number }
  foreach ($name in $classes[$class][1]) {
    $call = { Ask-Engine 'Invoke' (@($this, $name) + $args) }.GetNewClosure()
    Add-Member -InputObject $object -MemberType ScriptMethod -Name $name -Value $call -Force
  }
  foreach ($name in $classes[$class][2]) {
    $get = { Ask-Engine 'Invoke' @($this, $name) }.GetNewClosure()
    $set = { Ask-Engine 'Put' @($this, $name, $args[0]) }.GetNewClosure()
    Add-Member -InputObject $object -MemberType ScriptProperty -Name $name -Value $get -SecondValue $set -Force
  }
  $object
}

function Write-Record($record) {
  $tag = switch ($record) {
    { $_ -is [Management.Automation.ErrorRecord] } { 3; break }
    { $_ -is [Management.Automation.WarningRecord] } { 2; break }
    { $_ -is [Management.Automation.DebugRecord] } { 4; break }
    default { 0 }
  }
  Send-Message @{ write = $tag; text = ($record | Out-String).TrimEnd() }
}

$engineScript = Read-Message
Get-ChildItem env: | Remove-Item
foreach ($entry in $engineScript.GetProperty('environment').EnumerateArray()) {
  $bytes = [Text.Encoding]::Latin1.GetBytes($entry.GetString())
  $name, $value = [Text.Encoding]::UTF8.GetString($bytes) -split '=', 2
  [Environment]::SetEnvironmentVariable($name, $value)
}
foreach ($entry in $engineScript.GetProperty('values').EnumerateObject()) {
  Set-Variable -Name $entry.Name -Value (Unpack-Value $entry.Value) -Scope Global -Force
}
$engineEnd = @{}
$engineText = ''
try {
  foreach ($entry in $engineScript.GetProperty('texts').EnumerateArray()) {
    $engineText = $entry[0].GetString()
    . ([scriptblock]::Create($entry[1].GetString())) *>&1 | ForEach-Object { Write-Record $_ }
  }
  $engineEnd.values = @{}
  foreach ($entry in $engineScript.GetProperty('results').EnumerateArray()) {
    $engineEnd.values[$entry.GetString()] = Pack-Value (Get-Variable -Name $entry.GetString() -ValueOnly)
  }
} catch {
  $engineEnd = @{ error = @{ message = $_.Exception.Message; text = $engineText;
                             line = $_.InvocationInfo.ScriptLineNumber; column = 0 } }
}
Send-Message @{ end = $engineEnd }
)powershell");

}  // namespace Tarvo
