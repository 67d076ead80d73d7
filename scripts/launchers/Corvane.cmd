@echo off
set "NODE_COMPILE_CACHE=%TEMP%\corvane"
if not "%~1"=="" goto switches
start "" "%~dp0runtime\node.exe" "%~dp0app\core\main.ts"
exit /b

rem Whoever gives switches gets the output and the exit code.
:switches
"%~dp0runtime\node.exe" "%~dp0app\core\main.ts" %*
