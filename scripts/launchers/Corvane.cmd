@echo off
set "NODE_COMPILE_CACHE=%TEMP%\corvane"
rem Virus scanners that look into encrypted traffic sign it themselves: Windows trusts them, Node alone does not.
set "NODE_USE_SYSTEM_CA=1"
if not "%~1"=="" goto switches
start "" "%~dp0runtime\node.exe" "%~dp0app\core\main.ts"
exit /b

rem Whoever gives switches gets the exit code, and the output where it is redirected: the runtime has no console.
:switches
"%~dp0runtime\node.exe" "%~dp0app\core\main.ts" %*
