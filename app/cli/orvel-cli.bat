@echo off
rem Starts the command-line client. The application installs a copy of this file as "orvelwp.bat", with the two places
rem filled in where they are first named.
setlocal

set "FOLDER=%~dp0"
set "FOLDER=%FOLDER:~0,-1%"

set "ORVELWP_APP_BINARY=__ORVELWP_APP_BINARY__"
set "ORVELWP_CLI_SCRIPT=__ORVELWP_CLI_SCRIPT__"

set "CLIENT=%FOLDER%\orvelwp.js"
if not "%ORVELWP_CLI_SCRIPT%"=="__ORVELWP_CLI_SCRIPT__" (
  set "CLIENT=%ORVELWP_CLI_SCRIPT%"
  for %%I in ("%FOLDER%\..") do set "ORVELWP_USER_DATA_PATH=%%~fI"
)

set "BINARY=%ORVELWP_APP_BINARY%"
if not exist "%BINARY%" set "BINARY=%FOLDER%\..\..\node_modules\node\bin\node.exe"
if not exist "%BINARY%" (
  echo Error: Orvel was not found at "%BINARY%"
  echo Please ensure Orvel is properly installed.
  exit /b 1
)

"%BINARY%" --no-deprecation "%CLIENT%" %*
