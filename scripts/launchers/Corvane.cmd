@echo off
set "NODE_COMPILE_CACHE=%TEMP%\corvane"
rem Virus scanners that look into encrypted traffic sign it themselves: Windows trusts them, Node alone does not.
set "NODE_USE_SYSTEM_CA=1"
rem Short-lived objects that get little room are cleared away in no time: nothing ever waits for it.
set "memory=--max-semi-space-size=8"
if not "%~1"=="" goto switches
start "" "%~dp0runtime\node.exe" %memory% "%~dp0app\core\main.ts"
exit /b

rem Whoever gives switches gets the exit code, and the output where it is redirected: the runtime has no console.
:switches
"%~dp0runtime\node.exe" %memory% "%~dp0app\core\main.ts" %*
